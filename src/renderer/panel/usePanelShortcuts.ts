import { useEffect } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedCapabilities } from "#renderer/app/platform.ts";
import { getActiveNoteIdValue } from "#renderer/notes/notesStore.ts";
import type { AppMenuAction } from "#types/notices.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { panel } from "./panelStore.ts";
import { showNoteList } from "./showNoteList.ts";

/** The field above the list of notes. */
export const openSearch = () =>
	inBackground(logger, "Opening the search", async () => {
		panel.show("personal-notes");
		await showNoteList();
		panel.ask("search");
	});

const act = (action: AppMenuAction) => {
	if (action === "import-audio") return;
	if (action === "open-settings") return panel.openSettings();
	if (action === "search") return openSearch();
	if (action !== "new-note" && getActiveNoteIdValue() === null) return; // there is nothing to export
	panel.show("personal-notes");
	panel.ask(action);
};

/** Keys and menu entries that work in every view, but not while a dialog that can't be closed lies over them. */
export function usePanelShortcuts({ isLocked }: { isLocked: boolean }): void {
	useEffect(() => {
		if (isLocked) return;
		const press = (event: KeyboardEvent) => {
			const isMeta = getCachedCapabilities().ui.primaryModifier === "meta";
			if (!(isMeta ? event.metaKey : event.ctrlKey) || (event.key !== "k" && event.key !== ",")) return;
			event.preventDefault();
			act(event.key === "k" ? "search" : "open-settings");
		};
		addEventListener("keydown", press);
		const stop = bridge.onAppMenuAction(({ action }) => act(action));
		return () => {
			removeEventListener("keydown", press);
			stop();
		};
	}, [isLocked]);
}
