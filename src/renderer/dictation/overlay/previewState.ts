/** What the preview shows, and nothing else: when it hides is a matter of its timers. */
export interface PreviewState {
	/**
	 * From "cleanup" or "final" only a "text" or "reset" event leads back to "listening" or
	 * "live"; appended words leave those two as they are.
	 */
	phase: "listening" | "live" | "cleanup" | "final";
	isVisible: boolean;
	liveText: string;
	finalText: string;
	/** A new number starts the countdown again. */
	countdown: number;
}
export type PreviewEvent =
	| { type: "text" | "append" | "result"; text?: string }
	| { type: "hold"; showCleanup: boolean }
	| { type: "copied" | "hide" | "reset" };

export const emptyPreview: PreviewState = {
	phase: "listening",
	isVisible: false,
	liveText: "",
	finalText: "",
	countdown: 0,
};

/**
 * Without a final text the same state object comes back, so nothing appears and no countdown
 * starts. With one, a countdown of 2 becomes 3.
 */
const finish = (state: PreviewState, finalText: string): PreviewState =>
	finalText
		? { ...state, phase: "final", isVisible: true, finalText, countdown: state.countdown + 1 }
		: state;

export function reducePreview(state: PreviewState, event: PreviewEvent): PreviewState {
	switch (event.type) {
		case "text": {
			const liveText = (event.text ?? "").trim();
			// Kept across the reset to `emptyPreview`: falling from 3 to 0 would be a new number
			// too, and start the countdown again.
			const { countdown } = state;
			return {
				...emptyPreview,
				phase: liveText ? "live" : "listening",
				isVisible: true,
				liveText,
				countdown,
			};
		}
		case "append": {
			const text = (event.text ?? "").trim();
			if (!text) return state;
			// Words that come late still join `liveText`, but must not turn a finished preview
			// back into a live one.
			const isOver = state.phase === "cleanup" || state.phase === "final";
			const liveText = state.liveText ? `${state.liveText} ${text}` : text;
			return { ...state, phase: isOver ? state.phase : "live", isVisible: true, liveText };
		}
		case "hold":
			if (state.phase === "final") return state;
			return event.showCleanup ? { ...state, phase: "cleanup" } : finish(state, state.liveText);
		case "result":
			return finish(state, (event.text ?? "").trim());
		case "copied":
			return state.phase === "final" ? { ...state, countdown: state.countdown + 1 } : state;
		case "hide":
			return { ...state, isVisible: false };
		case "reset":
			return { ...emptyPreview, countdown: state.countdown };
	}
}

/** The session is over and there is nothing to show of it. */
export const isNothingLeft = (state: PreviewState, event: PreviewEvent): boolean => {
	// Takes the state from before the event, and answers true where `finish` would get an empty
	// text. A hold in "final" doesn't count, as its text is already there.
	if (event.type === "result") return !event.text?.trim();
	return event.type === "hold" && !event.showCleanup && state.phase !== "final" && !state.liveText;
};

export const shownText = ({ phase, finalText, liveText }: PreviewState): string =>
	(phase === "final" && finalText) || liveText;
