// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";

test("a camera doesn't hide that the sound server is gone", async () => {
	let kinds = ["videoinput", "audiooutput"];
	const enumerateDevices = async () => kinds.map((kind) => ({ kind }));
	const mediaDevices = Object.assign(new EventTarget(), { enumerateDevices });
	Object.assign(navigator, { mediaDevices });
	const tell = vi.fn<AppBridge["notifyAudioDevicesChanged"]>();
	await openTestWindow({ notifyAudioDevicesChanged: tell });
	const { settingsAreReady } = await import("#renderer/settings/neighbours.ts");
	const { startMicDeviceSync } = await import("./micDeviceSync.ts");
	settingsAreReady();
	startMicDeviceSync();
	await vi.waitFor(() => expect(tell.mock.calls).toEqual([[[], true]]));
	kinds = ["videoinput"];
	mediaDevices.dispatchEvent(new Event("devicechange"));
	await vi.waitFor(() => expect(tell).toHaveBeenLastCalledWith([], false));
});
