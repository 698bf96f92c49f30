import { vi } from "vitest";

/** A browser's microphone and recorder, as far as a capture uses them. */
export function fakeMicrophone() {
	const tracks: { isOpen: boolean }[] = [];
	const ended: (() => void)[] = [];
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
	const open = () => {
		const track = { isOpen: true };
		tracks.push(track);
		const stop = () => {
			track.isOpen = false;
			recorders.at(-1)?.stop();
		};
		const addEventListener = (_name: "ended", listener: () => void) => void ended.push(listener);
		const handle = { label: "Built-in Microphone", getSettings: () => ({}), stop, addEventListener };
		return { getTracks: () => [handle], getAudioTracks: () => [handle] };
	};
	const getUserMedia = vi.fn<(request: MediaStreamConstraints) => Promise<unknown>>(async () => open());
	const devices = [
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
		unplug: () => ended.at(-1)?.(),
		/** Recorders have nothing to hand over. */
		silence: () => {
			isSilent = true;
		},
		countOpen: () => tracks.filter(({ isOpen }) => isOpen).length,
	};
}
