// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

// Two calls in the same tick must share one request, and a refused answer must leave the stored
// list alone.
test("callers of one moment share a request, and a failure keeps the list", async () => {
	const providers = [{ id: "p", name: "P", models: [] }];
	const getNoteRecordingConfig = vi.fn<NonNullable<AppBridge["getNoteRecordingConfig"]>>(async () => ({
		success: true,
		providers,
	}));
	// The bridge is on `window` before the module is imported, so whatever reads it while loading
	// finds this one.
	Object.defineProperty(window, "appBridge", { value: standInBridge({ getNoteRecordingConfig }) });
	const { fetchNoteRecordingProviders, useNoteRecordingProvidersStore } = await import(
		"./noteRecordingProviders.ts"
	);
	const both = await Promise.all([fetchNoteRecordingProviders(), fetchNoteRecordingProviders()]);
	// The second call starts while the first still waits and gets the promise held in `running`:
	// two lists, one request.
	expect([both, getNoteRecordingConfig.mock.calls.length]).toEqual([[providers, providers], 1]);
	getNoteRecordingConfig.mockResolvedValue({ success: false, error: "Session expired" });
	// `running` was cleared when the first request settled, so this call asks again. The refusal
	// throws inside `ask`, which answers null before it reaches `setState`.
	expect(await fetchNoteRecordingProviders()).toBeNull();
	expect(useNoteRecordingProvidersStore.getState().providers).toEqual(providers);
});
