import { vi } from "vitest";

/** A browser's microphone and recorder, as far as a capture uses them. */
export function fakeMicrophone() {
	const tracks: { isOpen: boolean }[] = [];
	const recorders: FakeRecorder[] = [];
	class FakeRecorder {
		state = "inactive";
		mimeType = "audio/webm";
		ondataavailable = (_event: { data: Blob }) => {};
		onstop = () => {};
		constructor() {
			recorders.push(this);
		}
		start() {
			this.state = "recording";
		}
		/** Also what happens when the device is unplugged. */
		stop() {
			this.state = "inactive";
			queueMicrotask(() => {
				this.ondataavailable({ data: new Blob([`recording ${recorders.indexOf(this) + 1}`]) });
				this.onstop();
			});
		}
	}
	const open = () => {
		const track = { isOpen: true };
		tracks.push(track);
		const stop = () => {
			track.isOpen = false;
		};
		const handle = { label: "Built-in Microphone", getSettings: () => ({}), stop };
		return { getTracks: () => [handle], getAudioTracks: () => [handle] };
	};
	const getUserMedia = vi.fn<(request: MediaStreamConstraints) => Promise<unknown>>(async () => open());
	const devices = [
		{ kind: "audioinput", label: "Headset", deviceId: "headset" },
		{ kind: "audioinput", label: "Built-in Microphone", deviceId: "inside" },
	];
	vi.stubGlobal("MediaRecorder", FakeRecorder);
	Object.defineProperty(navigator, "mediaDevices", {
		value: { getUserMedia, enumerateDevices: async () => devices },
		configurable: true,
	});
	return {
		getUserMedia,
		open,
		/** One second of sound. */
		hear: (sound: string) => recorders.at(-1)?.ondataavailable({ data: new Blob([sound]) }),
		unplug: () => recorders.at(-1)?.stop(),
		countOpen: () => tracks.filter(({ isOpen }) => isOpen).length,
	};
}
