// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

test("a new sound server is looked for until it is there, and a camera doesn't hide that it is gone", async () => {
	vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
	onTestFinished(() => void vi.useRealTimers());
	let kinds = ["videoinput", "audiooutput"];
	const enumerateDevices = async () => kinds.map((kind) => ({ kind }));
	const mediaDevices = Object.assign(new EventTarget(), { enumerateDevices });
	Object.assign(navigator, { mediaDevices });
	const told: boolean[] = [];
	let beginAnew = () => {};
	await openTestWindow({
		notifyAudioDevicesChanged: (_microphones, hasSound) => void told.push(hasSound),
		onSoundServerChanged: (listener) => {
			beginAnew = listener;
			return () => {};
		},
	});
	const { settingsAreReady } = await import("#renderer/settings/neighbours.ts");
	const { startMicDeviceSync } = await import("./micDeviceSync.ts");
	settingsAreReady();
	startMicDeviceSync();
	await vi.waitFor(() => expect(told).toEqual([true]));
	kinds = ["videoinput"];
	await vi.advanceTimersByTimeAsync(60_000); // the browser itself notices nothing, and nobody looks all the time
	beginAnew();
	await vi.waitFor(() => expect(told).toEqual([true, false]));
	kinds = ["audiooutput"];
	await vi.advanceTimersByTimeAsync(60_000);
	expect(told).toEqual([true, false, true]);
});
