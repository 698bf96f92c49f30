import type { DictationControls } from "#helpers/windows/overlay/dictationControls.ts";

/** A shorter press records nothing. */
const MIN_HOLD_DURATION_MS = 150;

type HoldState =
	| { phase: "idle" }
	| { phase: "held"; start: NodeJS.Timeout; hasShownPanel: boolean }
	| { phase: "recording" };
type HoldControls = Pick<
	DictationControls,
	"showDictationPanel" | "hideDictationPanel" | "sendStartDictation" | "sendStopDictation"
>;

/** One key that is held to talk. */
export class KeyHold {
	private state: HoldState = { phase: "idle" };

	constructor(private readonly controls: HoldControls) {}

	get isActive(): boolean {
		return this.state.phase !== "idle";
	}
	/** The overlay shows at once, dictation starts when the key is still down a little later. */
	press(): void {
		if (this.isActive) return; // the keyboard repeats a held key
		const hasShownPanel = this.controls.showDictationPanel();
		const start = setTimeout(() => {
			this.state = { phase: "recording" };
			this.controls.sendStartDictation();
		}, MIN_HOLD_DURATION_MS);
		this.state = { phase: "held", start, hasShownPanel };
	}
	release({ force = false, keepsPanel = false } = {}): void {
		const { state } = this;
		this.state = { phase: "idle" };
		if (state.phase === "recording") this.controls.sendStopDictation({ force });
		if (state.phase !== "held") return;
		clearTimeout(state.start);
		if (state.hasShownPanel && !keepsPanel) this.controls.hideDictationPanel();
	}
}
