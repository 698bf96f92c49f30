import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { onSettingsReady } from "#renderer/settings/neighbours.ts";
import type { AudioDevice } from "#types/settings.ts";
import { isBuiltInMicrophone } from "#utils/dictation/builtInMicrophone.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** While there is no sound at all: the browser tells of none that comes back. */
const LOOK_AGAIN_MS = 3000;
let lookAgain: ReturnType<typeof setTimeout> | undefined;

/** Only a window can list the microphones: the tray offers what this tells. */
export function startMicDeviceSync(): void {
	onSettingsReady("Telling the tray of the microphones", async () => {
		const devices = navigator.mediaDevices;
		if (!devices?.enumerateDevices) return;
		devices.addEventListener("devicechange", look);
		bridge.onSoundServerChanged(look);
		await pushDevices();
	});
}
const look = () => inBackground(logger, "The list of microphones", pushDevices);

async function pushDevices(): Promise<void> {
	const [microphones, all] = await Promise.all([
		listMicrophones(),
		navigator.mediaDevices.enumerateDevices(),
	]);
	// A microphone alone can be unplugged; without anything that plays, the sound server is gone. Cameras don't need it.
	const hasSound = all.some(({ kind }) => kind !== "videoinput");
	bridge.notifyAudioDevicesChanged(microphones, hasSound);
	clearTimeout(lookAgain);
	if (!hasSound) lookAgain = setTimeout(look, LOOK_AGAIN_MS);
}

/** Without a permission their labels are empty; then a part of the id tells them apart. */
export async function listMicrophones(): Promise<AudioDevice[]> {
	const devices = await navigator.mediaDevices.enumerateDevices();
	return devices
		.filter(({ kind }) => kind === "audioinput")
		.map(({ deviceId, label }) => ({
			deviceId,
			label: label || `Microphone ${deviceId.slice(0, 8)}`,
			isBuiltIn: isBuiltInMicrophone(label),
		}));
}
