// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { NoteItem } from "#types/store.ts";

// Tells React that updates here are wrapped in `act`; without it React warns about the
// environment.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a target in another workspace is called by its name", async () => {
	const getNote = async (id: number) => ({ id, title: "Offsite" }) as NoteItem;
	// Set before the imports below, which are dynamic for that reason: modules that look for the
	// bridge while loading must find it.
	Object.assign(window, { appBridge: standInBridge({ getNote }) });
	await import("#renderer/app/i18n.ts");
	const { useSettingsStore } = await import("#renderer/settings/settingsStore.ts");
	const { DestinationMenu } = await import("./DestinationMenu.tsx");
	const place = document.createElement("div");
	const show = (dictationTargetNoteId: number | null) =>
		act(async () => useSettingsStore.setState({ dictationDestination: "note", dictationTargetNoteId }));
	await show(null);
	await act(async () => createRoot(place).render(<DestinationMenu />));
	expect(place.textContent).toBe("Dictation → no note chosen");
	// Note 7 isn't in the list, so its title has to come from `getNote`, which answers "Offsite"
	// for whatever id is asked.
	await show(7); // the list is empty
	expect(place.textContent).toBe("Dictation → Offsite");
});
