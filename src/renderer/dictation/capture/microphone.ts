import { logger } from "#renderer/app/logger.ts";
import type { MicrophoneChoice } from "#types/settings.ts";
import { isBuiltInMicrophone, isSystemDefault } from "#utils/dictation/builtInMicrophone.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** The engines want the sound as it is, and two channels: speech may be on the right one. */
const REQUEST = {
	echoCancellation: false,
	noiseSuppression: false,
	autoGainControl: false,
	channelCount: 2,
} satisfies MediaTrackConstraints;

async function openDevice(deviceId?: string): Promise<MediaStream> {
	const stream = await navigator.mediaDevices.getUserMedia({
		audio: { ...REQUEST, ...(deviceId && { deviceId: { exact: deviceId } }) },
	});
	localStorage.setItem("micPermissionGranted", "true"); // else the settings go on asking whoever has met no first run here
	return stream;
}

/** Which microphone the settings want. */
export class Microphone {
	/** Looked up once: the list of devices takes time that a start doesn't have. */
	private builtInId: string | undefined;

	constructor(private readonly settings: () => MicrophoneChoice) {}

	/**
	 * `orSelected`: without a built-in microphone the selected one comes before the default. `orDefault`: any is better than
	 * none, when the wanted one is unplugged, behind a closed lid or taken by another program.
	 */
	async open({ orSelected = false, orDefault = true } = {}): Promise<MediaStream> {
		if (this.settings().preferBuiltInMic && !this.builtInId) await this._lookUp();
		const deviceId = this._choose(orSelected);
		try {
			return await openDevice(deviceId);
		} catch (error) {
			const isForbidden = error instanceof Error && error.name === "NotAllowedError";
			if (!deviceId || isForbidden || !orDefault) throw error;
			const details = { error: errorMessage(error) };
			logger.debug("The chosen microphone can't be opened, using the default one", details, "audio");
			this.builtInId = undefined;
			return openDevice();
		}
	}
	/** Of those that are there. */
	pick(inputs: readonly MediaDeviceInfo[], { orSelected = false } = {}): MediaDeviceInfo | undefined {
		const isBuiltIn = ({ deviceId, label }: MediaDeviceInfo) =>
			!isSystemDefault(deviceId) && isBuiltInMicrophone(label);
		this.builtInId = inputs.find(isBuiltIn)?.deviceId;
		const chosen = this._choose(orSelected);
		return (
			inputs.find(({ deviceId }) => deviceId === chosen) ??
			inputs.find(({ deviceId }) => isSystemDefault(deviceId)) ??
			inputs[0]
		);
	}

	/** The built-in microphone where it is preferred, else the selected one; undefined stands for the system's default. */
	private _choose(orSelected: boolean): string | undefined {
		const { preferBuiltInMic, selectedMicDeviceId } = this.settings();
		const selected = selectedMicDeviceId || undefined;
		if (!preferBuiltInMic) return selected;
		return this.builtInId ?? (orSelected ? selected : undefined);
	}
	private async _lookUp(): Promise<void> {
		try {
			this.pick(await listInputs());
		} catch (error) {
			const details = { error: errorMessage(error) };
			logger.debug("Failed to enumerate devices for built-in mic detection", details, "audio");
		}
	}
}

export async function listInputs(): Promise<MediaDeviceInfo[]> {
	const devices = await navigator.mediaDevices.enumerateDevices();
	return devices.filter(({ kind }) => kind === "audioinput");
}
/** Until the answer is called. */
export function onDeviceChange(act: () => unknown): () => void {
	const { mediaDevices } = navigator;
	const run = () => inBackground(logger, "Following a change of devices", act);
	mediaDevices.addEventListener("devicechange", run);
	return () => mediaDevices.removeEventListener("devicechange", run);
}
