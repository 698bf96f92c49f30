// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { WorkspaceItem } from "#types/store.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a note that a script has moved into a new workspace says so", async () => {
	const folders = [{ id: 1, name: "Personal" }] as WorkspaceItem[];
	const bridge = standInBridge({ getFolders: async () => [...folders], getFolderNoteCounts: async () => [] });
	Object.assign(window, { appBridge: bridge });
	await import("#renderer/app/i18n.ts");
	const { WorkspaceChip } = await import("./WorkspaceChip.tsx");
	const place = document.createElement("div");
	const root = createRoot(place);
	const show = (folder_id: number) =>
		act(async () => root.render(<WorkspaceChip note={{ id: 1, folder_id }} />));
	await show(1);
	folders.push({ id: 2, name: "Trips" } as WorkspaceItem);
	await show(2);
	expect(place.textContent).toBe("Trips");
});
