import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { onSettingsReady } from "#renderer/settings/neighbours.ts";
import type { AudioDevice } from "#types/settings.ts";
import { isBuiltInMicrophone } from "#utils/dictation/builtInMicrophone.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Only a window can list the microphones: the tray offers what this tells. */
export function startMicDeviceSync(): void {
	onSettingsReady("Telling the tray of the microphones", async () => {
		const devices = navigator.mediaDevices;
		if (!devices?.enumerateDevices) return;
		devices.addEventListener("devicechange", () =>
			inBackground(logger, "The list of microphones", pushDevices),
		);
		await pushDevices();
	});
}

const LOOK_AGAIN_MS = 3000;
let hadSound = true; // the sound server may come up later
let timer: ReturnType<typeof setTimeout> | undefined;

/** A microphone alone can be unplugged; without anything that plays, the sound server is gone. Cameras don't need it. */
const findSound = async () =>
	(await navigator.mediaDevices.enumerateDevices()).some(({ kind }) => kind !== "videoinput");

async function pushDevices(): Promise<void> {
	const [microphones, hasSound] = await Promise.all([listMicrophones(), findSound()]);
	bridge.notifyAudioDevicesChanged(microphones, hasSound);
	if (hadSound && !hasSound) lookAgain();
	hadSound = hasSound;
}
/** After the end of a sound server the browser tells of no device that comes back unless somebody looks. */
function lookAgain(): void {
	clearTimeout(timer);
	timer = setTimeout(() => {
		inBackground(logger, "Looking for sound devices", async () => {
			if (!(await findSound())) lookAgain();
		});
	}, LOOK_AGAIN_MS);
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
