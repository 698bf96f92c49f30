import { useEffect } from "react";
import { getCachedCapabilities } from "#hooks/app/platform.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { panel } from "#renderer/panel/panelStore.ts";
import type { AppMenuAction } from "#types/notices.ts";

/** The notes view hears of menu entries by an event of this name, with the action as its detail. */
export const MENU_ACTION_EVENT = "corvalen:app-menu-action";
export const OPEN_SEARCH_EVENT = "corvalen:open-command-search";

const act = (action: AppMenuAction) => {
	if (action === "import-audio") return;
	if (action === "open-settings") return panel.openSettings();
	if (action === "search") return void window.dispatchEvent(new Event(OPEN_SEARCH_EVENT));
	panel.show("personal-notes");
	// Once the notes view is there to hear it.
	setTimeout(() => window.dispatchEvent(new CustomEvent(MENU_ACTION_EVENT, { detail: action })));
};

/** Keys and menu entries that work in every view. */
export function usePanelShortcuts(): void {
	useEffect(() => {
		const press = (event: KeyboardEvent) => {
			const isMeta = getCachedCapabilities().ui.primaryModifier === "meta";
			if (!(isMeta ? event.metaKey : event.ctrlKey) || (event.key !== "k" && event.key !== ",")) return;
			event.preventDefault();
			act(event.key === "k" ? "search" : "open-settings");
		};
		addEventListener("keydown", press);
		const stop = bridge.onAppMenuAction?.(({ action }) => act(action));
		return () => {
			removeEventListener("keydown", press);
			stop?.();
		};
	}, []);
}
