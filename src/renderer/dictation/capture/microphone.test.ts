// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { Microphone } from "./microphone.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
	["the built-in microphone comes first", "Internal Microphone", true, "first"],
	["a conversation without one takes the selected microphone", "USB headset", true, "selected"],
	["a dictation without one takes the default", "USB headset", false, undefined],
])("where the built-in microphone is preferred, %s", async (_case, label, orSelected, expected) => {
	// Resolving with nothing is enough here: `openDevice` hands the stream on without touching it.
	const getUserMedia = vi.fn<(request: { audio: MediaTrackConstraints }) => Promise<void>>(async () => {});
	// The id stays "first" in each case, so the label alone decides whether `pick` finds a
	// built-in microphone.
	const enumerateDevices = async () => [{ kind: "audioinput", label, deviceId: "first" }];
	vi.stubGlobal("navigator", { mediaDevices: { getUserMedia, enumerateDevices } });
	await new Microphone(() => ({ preferBuiltInMic: true, selectedMicDeviceId: "selected" })).open({
		orSelected,
	});
	// In the last row `expected` is undefined, matching a request that `openDevice` sends without
	// any `deviceId`.
	expect(getUserMedia.mock.calls[0]?.[0].audio.deviceId).toEqual(expected && { exact: expected });
	expect(localStorage.micPermissionGranted).toBe("true");
});
