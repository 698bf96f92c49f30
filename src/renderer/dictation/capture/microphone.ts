import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { MicrophoneChoice } from "#types/settings.ts";
import { isBuiltInMicrophone } from "#utils/dictation/builtInMicrophone.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** The engines want the sound as it is, and two channels: speech may be on the right one. */
const REQUEST = {
	echoCancellation: false,
	noiseSuppression: false,
	autoGainControl: false,
	channelCount: 2,
} satisfies MediaTrackConstraints;

async function openDevice(deviceId: string | undefined): Promise<MediaStream> {
	const stream = await navigator.mediaDevices.getUserMedia({
		audio: { ...REQUEST, ...(deviceId && { deviceId: { exact: deviceId } }) },
	});
	localStorage.setItem("micPermissionGranted", "true"); // else the settings go on asking whoever has met no first run here
	return stream;
}

export class Microphone {
	/** Looked up once: the list of devices takes time that a start doesn't have. */
	private builtInId: string | undefined;

	constructor(private readonly settings: () => MicrophoneChoice) {}

	/** `orSelected`: without a built-in microphone the selected one comes before the default. */
	async open({ orSelected = false } = {}): Promise<MediaStream> {
		const deviceId = await this.choose(orSelected);
		try {
			return await openDevice(deviceId);
		} catch (error) {
			// Unplugged, behind a closed lid or taken by another program: the default one is better than none.
			const isForbidden = error instanceof Error && error.name === "NotAllowedError";
			if (!deviceId || isForbidden) throw error;
			const details = { error: errorMessage(error) };
			logger.debug("The chosen microphone can't be opened, using the default one", details, "audio");
			this.builtInId = undefined;
			return openDevice(undefined);
		}
	}

	/** The built-in microphone where it is preferred, else the selected one; undefined stands for the system's default. */
	private async choose(orSelected: boolean): Promise<string | undefined> {
		const { preferBuiltInMic, selectedMicDeviceId } = this.settings();
		const selected = selectedMicDeviceId || undefined;
		if (!preferBuiltInMic) return selected;
		this.builtInId ??= await findBuiltIn();
		return this.builtInId ?? (orSelected ? selected : undefined);
	}
}

async function findBuiltIn(): Promise<string | undefined> {
	try {
		const devices = await navigator.mediaDevices.enumerateDevices();
		return devices.find(({ kind, label }) => kind === "audioinput" && isBuiltInMicrophone(label))?.deviceId;
	} catch (error) {
		const details = { error: errorMessage(error) };
		logger.debug("Failed to enumerate devices for built-in mic detection", details, "audio");
		return undefined;
	}
}

export async function hasMicrophone(): Promise<boolean> {
	const devices = await navigator.mediaDevices.enumerateDevices();
	return devices.some(({ kind }) => kind === "audioinput");
}
/** Until the answer is called. */
export function onDeviceChange(act: () => unknown): () => void {
	const { mediaDevices } = navigator;
	const run = () => inBackground(logger, "Following a change of devices", act);
	mediaDevices.addEventListener("devicechange", run);
	return () => mediaDevices.removeEventListener("devicechange", run);
}
/** When the user chooses another one, until the answer is called. */
export const onMicrophoneChosen = (act: () => unknown): (() => void) =>
	useSettingsStore.subscribe((now, before) => {
		const isSame =
			now.preferBuiltInMic === before.preferBuiltInMic &&
			now.selectedMicDeviceId === before.selectedMicDeviceId;
		if (!isSame) inBackground(logger, "Following the choice of a microphone", act);
	});
