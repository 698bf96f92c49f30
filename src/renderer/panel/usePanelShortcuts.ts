import { useEffect } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedCapabilities } from "#renderer/app/platform.ts";
import { getActiveNoteIdValue } from "#renderer/notes/notesStore.ts";
import { afterKeptKeys, keepKeys } from "#renderer/ui/keptKeys.ts";
import { panel } from "#renderer/windows/panelStore.ts";
import type { AppMenuAction } from "#types/notices.ts";
import { latinKey } from "#utils/hotkeys/latinKey.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { showNoteList } from "./showNoteList.ts";

/** Also keys of the application menu. The way through the main process takes longer than the next letter. */
const KEYS: Partial<Record<string, AppMenuAction>> = { k: "search", ",": "open-settings", n: "new-note" };

const askForNote = () => {
	panel.show("personal-notes");
	keepKeys(); // the view may have to be loaded first
	panel.ask("new-note");
};
const act = (action: AppMenuAction) => {
	if (action === "import-audio") return;
	if (action === "open-settings") return panel.openSettings();
	if (action === "search") return panel.openSearch();
	if (action === "new-note") return afterKeptKeys(askForNote);
	const isExport = action === "export-note" || action === "export-transcript";
	if (isExport && getActiveNoteIdValue() === null) return; // there is nothing to export
	panel.show("personal-notes");
	if (action !== "new-folder") return panel.ask(action);
	inBackground(logger, "Showing the workspaces", async () => {
		await showNoteList(); // beside a note in a narrow window there is no room for them
		panel.ask(action);
	});
};

/** Keys and menu entries that work in every view, but not while a dialog that can't be closed lies over them. */
export function usePanelShortcuts({ isLocked }: { isLocked: boolean }): void {
	useEffect(() => {
		if (isLocked) return;
		const press = (event: KeyboardEvent) => {
			const isMeta = getCachedCapabilities().ui.primaryModifier === "meta";
			const action = KEYS[latinKey(event)];
			if (!(isMeta ? event.metaKey : event.ctrlKey) || event.altKey || event.shiftKey || !action) return;
			event.preventDefault();
			// The chat has this key itself, and begins with a new chat while it is still being loaded
			if (action === "new-note" && panel.currentView() === "chat") return;
			if (!event.repeat) act(action);
		};
		addEventListener("keydown", press);
		const stop = bridge.onAppMenuAction(({ action }) => act(action));
		return () => {
			removeEventListener("keydown", press);
			stop();
		};
	}, [isLocked]);
}
