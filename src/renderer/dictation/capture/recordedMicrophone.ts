import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { isSystemDefault } from "#utils/dictation/builtInMicrophone.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { Holder } from "./holder.ts";
import { listInputs, type Microphone, onDeviceChange } from "./microphone.ts";

const LOOK_MS = 2000;
/** The first sound of a stream comes late and in pieces. */
const BREAKING_IN_MS = 300;

export interface MicrophoneNeeds {
	bridge: Pick<AppBridge, "onSoundServerChanged">;
	microphone: Pick<Microphone, "open" | "pick">;
}
interface Recorder {
	/** Without a built-in microphone the selected one comes before the default. */
	orSelected?: boolean;
	/**
	 * What belongs to this stream alone hangs on `input`. The one before, if there is any, should be heard until this one is
	 * `ready`, and closes once this is done.
	 */
	record(stream: MediaStream, input: Holder, ready: Promise<void>): Promise<void>;
	/** There is none any more. They are looked for until the owner ends. */
	onLost(error?: unknown): void;
}
interface Recorded {
	input: Holder;
	track: MediaStreamTrack | undefined;
	deviceId: string | undefined;
	/** How often the sound server had led recordings elsewhere when this was asked for. */
	moves: number;
	/** Of the system's default it says which one that is, where the sound server doesn't lead the stream there itself. */
	groupId?: string;
}

/**
 * Decides which microphone a running recording hears: the wanted one of those that are there. Browsers tell of a change
 * before they know it, once for several, or not at all; and a device that is listed may not open yet. So nothing follows
 * from an event itself: each one, and the clock, only has both compared again.
 */
export class RecordedMicrophone {
	private recorded: Recorded | null = null;
	/** One after the other: two that open at once would both be heard. */
	private turn: Promise<unknown> = Promise.resolve();
	private moves = 0;

	constructor(
		private readonly owner: Holder,
		private readonly needs: MicrophoneNeeds,
		private readonly recorder: Recorder,
	) {}

	/** Rejects when none can be opened. */
	start(): Promise<MediaStream> {
		const { orSelected } = this.recorder;
		const first = this.needs.microphone.open({ orSelected }).then((stream) => this._take(stream, 0));
		this.turn = first.catch(() => {});
		this.owner.hold(onDeviceChange(this._look));
		const unsubscribe = useSettingsStore.subscribe(this._look);
		this.owner.hold(() => {
			unsubscribe(); // answers, whatever its type says
		});
		this.owner.hold(
			this.needs.bridge.onSoundServerChanged(() => {
				this.moves++;
				this._look();
			}),
		);
		const timer = setInterval(this._look, LOOK_MS);
		this.owner.hold(() => clearInterval(timer));
		return first;
	}

	private readonly _look = (): void => {
		this.turn = this.turn
			.then(() => this._compare())
			.catch((error: unknown) => logger.error("Looking for the microphone failed", error, "audio"));
	};
	private async _compare(): Promise<void> {
		if (this.owner.isReleased) return;
		const { orSelected } = this.recorder;
		const inputs = await listInputs();
		const wanted = this.needs.microphone.pick(inputs, { orSelected });
		if (!wanted) return this._lose();
		const { recorded, moves } = this;
		// A sound server gives the place of one that is gone to another source, at worst to what the computer plays. Only who
		// hears its default is led back.
		const isThere = inputs.some(({ deviceId }) => deviceId === recorded?.deviceId);
		const isMoved = recorded?.moves !== moves && !isSystemDefault(recorded?.deviceId ?? "");
		const isGood = isThere && !isMoved && recorded?.track?.readyState === "live";
		if (isGood && recorded.deviceId === wanted.deviceId) {
			recorded.groupId ??= wanted.groupId;
			if (!isSystemDefault(wanted.deviceId) || recorded.groupId === wanted.groupId) return;
		}
		try {
			await this._take(await this.needs.microphone.open({ orSelected, orDefault: !isGood }), moves);
		} catch (error) {
			if (!isGood) return this._lose(error);
			logger.debug("The wanted microphone can't be opened yet", { error: errorMessage(error) }, "audio");
		}
	}

	private async _take(stream: MediaStream, moves: number): Promise<MediaStream> {
		const before = this.recorded;
		const input = new Holder();
		this.owner.hold(() => input.release());
		input.hold(() => {
			for (const track of stream.getTracks()) track.stop();
		});
		const [track] = stream.getAudioTracks();
		track?.addEventListener("ended", this._look);
		// The browser never lets go of an opened track, which would keep the sound in memory.
		input.hold(() => track?.removeEventListener("ended", this._look));
		const { deviceId, sampleRate, channelCount } = track?.getSettings() ?? {};
		const waitMs = before?.track?.readyState === "live" ? BREAKING_IN_MS : 0;
		const ready = new Promise<void>((resolve) => (waitMs ? setTimeout(resolve, waitMs) : resolve()));
		try {
			if (!input.isReleased) await this.recorder.record(stream, input, ready);
		} catch (error) {
			input.release();
			throw error;
		}
		this.recorded = { input, track, deviceId, moves };
		before?.input.release();
		const details = { label: track?.label, deviceId: deviceId?.slice(0, 20), sampleRate, channelCount };
		logger.info("Recording with microphone", details, "audio");
		return stream;
	}
	private _lose(error?: unknown): void {
		const { recorded } = this;
		this.recorded = null;
		if (recorded) this.recorder.onLost(error);
		recorded?.input.release();
	}
}
