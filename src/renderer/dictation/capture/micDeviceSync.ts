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

async function pushDevices(): Promise<void> {
	bridge.notifyAudioDevicesChanged(await listMicrophones());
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
