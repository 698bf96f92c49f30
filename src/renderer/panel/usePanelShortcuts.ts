import { useEffect } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedCapabilities } from "#renderer/app/platform.ts";
import type { AppMenuAction } from "#types/notices.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { panel } from "./panelStore.ts";
import { showNoteList } from "./showNoteList.ts";

/** The notes view hears of menu entries by an event of this name, with the action as its detail. */
const MENU_ACTION_EVENT = "corvalen:app-menu-action";
export const OPEN_SEARCH_EVENT = "corvalen:open-command-search";

/** Acts on a menu entry that belongs to the notes. */
export function useMenuAction(wanted: AppMenuAction, run: () => void): void {
	useEffect(() => {
		const hear = (event: Event) => {
			if ((event as CustomEvent<AppMenuAction>).detail === wanted) run();
		};
		addEventListener(MENU_ACTION_EVENT, hear);
		return () => removeEventListener(MENU_ACTION_EVENT, hear);
	});
}

/** The field above the list of notes. */
export const openSearch = () =>
	inBackground(logger, "Opening the search", async () => {
		panel.show("personal-notes");
		await showNoteList();
		setTimeout(() => window.dispatchEvent(new Event(OPEN_SEARCH_EVENT))); // once the list is there
	});

const act = (action: AppMenuAction) => {
	if (action === "import-audio") return;
	if (action === "open-settings") return panel.openSettings();
	if (action === "search") return openSearch();
	panel.show("personal-notes");
	// Once the notes view is there to hear it.
	setTimeout(() => window.dispatchEvent(new CustomEvent(MENU_ACTION_EVENT, { detail: action })));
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
