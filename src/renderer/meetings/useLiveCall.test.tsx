// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { LiveCallEngine, LiveCallSnapshot } from "#types/liveCall.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test.each<[LiveCallEngine["route"], number]>([
	["local", 1],
	["cloud-batch", 0],
])("a note's own transcript has a running call heard in passes: %s, %i", async (route, times) => {
	// The module builds its copy of the call from the bridge while it loads. So each case starts
	// with fresh modules and imports the hook only after its own bridge is on the window;
	// otherwise the first case's call would remain for the second.
	vi.resetModules();
	const meta = { active: true, mode: "interval", noteId: 7, engine: { route } };
	const answer = async () => ({ success: true as const, snapshot: { revision: 1, meta, segments: [] } });
	const liveCallWatch = vi.fn<typeof answer>(answer);
	const members = { liveCallGetSnapshot: answer, liveCallWatch, liveCallUnwatch: async () => {} };
	Object.assign(window, { appBridge: standInBridge(members as object) });
	const { useNoteLiveTranscript } = await import("./useLiveCall.ts");
	let call: LiveCallSnapshot | null = null;
	const Probe = () => {
		call = useNoteLiveTranscript(7);
		return null;
	};
	const root = createRoot(document.createElement("div"));
	// The snapshot arrives by promise, and only then does the route decide on watching. The async
	// act waits for both.
	await act(async () => root.render(<Probe />));
	expect([call, liveCallWatch.mock.calls.length]).toMatchObject([{ meta }, times]);
	act(() => root.unmount());
});
