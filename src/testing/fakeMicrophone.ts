import { vi } from "vitest";

/** A browser's microphone and recorder, as far as a capture uses them. */
export function fakeMicrophone() {
	const tracks: { isOpen: boolean; end(): void }[] = [];
	let isSilent = false;
	const recorders: FakeRecorder[] = [];
	class FakeRecorder {
		state = "inactive";
		mimeType = "audio/webm";
		ondataavailable = (_event: { data: Blob }) => {};
		onstop = () => {};
		addEventListener() {}
		constructor() {
			recorders.push(this);
		}
		start() {
			this.state = "recording";
		}
		/** Also by itself once its tracks are closed. */
		stop() {
			if (this.state === "inactive") return;
			this.state = "inactive";
			queueMicrotask(() => {
				const sound = isSilent ? [] : [`recording ${recorders.indexOf(this) + 1}`];
				this.ondataavailable({ data: new Blob(sound) });
				this.onstop();
			});
		}
	}
	const open = (deviceId = "default") => {
		const recorder = () => recorders.at(-1);
		const track = Object.assign(new EventTarget(), {
			label: "Built-in Microphone",
			readyState: "live",
			isOpen: true,
			getSettings: () => ({ deviceId }),
			stop: () => {
				Object.assign(track, { isOpen: false, readyState: "ended" });
				recorder()?.stop();
			},
			end: () => {
				Object.assign(track, { isOpen: false, readyState: "ended" });
				track.dispatchEvent(new Event("ended"));
			},
		});
		tracks.push(track);
		return { getTracks: () => [track], getAudioTracks: () => [track] };
	};
	const getUserMedia = vi.fn<(request: MediaStreamConstraints) => Promise<unknown>>(async ({ audio }) => {
		const wanted = (audio as { deviceId?: { exact: string } }).deviceId?.exact;
		if (wanted && !devices.some(({ deviceId }) => deviceId === wanted)) throw new Error("Not there");
		return open(wanted);
	});
	const devices = [
		{ kind: "audioinput", label: "Default", deviceId: "default" },
		{ kind: "audioinput", label: "Headset", deviceId: "headset" },
		{ kind: "audioinput", label: "Built-in Microphone", deviceId: "inside" },
	];
	vi.stubGlobal("MediaRecorder", FakeRecorder);
	Object.defineProperty(navigator, "mediaDevices", {
		value: Object.assign(new EventTarget(), { getUserMedia, enumerateDevices: async () => devices }),
		configurable: true,
	});
	return {
		getUserMedia,
		open,
		/** One second of sound. */
		hear: (sound: string) => recorders.at(-1)?.ondataavailable({ data: new Blob([sound]) }),
		/** The sound server gives its place to another source, and the recorder goes on with that. */
		replace: () => {
			devices.length = 0;
			navigator.mediaDevices.dispatchEvent(new Event("devicechange"));
		},
		/** Until it is plugged in again, which the answer does. */
		dropOut: (deviceId: string) => {
			const at = devices.findIndex((device) => device.deviceId === deviceId);
			const gone = devices.splice(at, 1);
			tracks.at(-1)?.end();
			return () => void devices.push(...gone);
		},
		unplug: () => tracks.at(-1)?.end(),
		/** Recorders have nothing to hand over. */
		silence: () => {
			isSilent = true;
		},
		countOpen: () => tracks.filter(({ isOpen }) => isOpen).length,
	};
}
