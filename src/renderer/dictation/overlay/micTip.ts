import { i18n } from "#renderer/app/i18n.ts";
import type { ActivationMode, DictationDestination } from "#types/settings.ts";
import { shorten } from "#utils/lib/shorten.ts";

/** The window is only so wide, and what the key does stands behind the title. */
const MAX_TITLE = 28;

/** "conversation": beside it nothing is dictated just now, so that the microphone still begins a dictation. */
export type MicState = "idle" | "hover" | "conversation" | "recording" | "processing";

interface Activity {
	isStarting: boolean;
	isRecording: boolean;
	isProcessing: boolean;
	isConversation: boolean;
}
/** A start looks like a recording at once: people begin to speak. A room that is recorded sees so, wherever the pointer is. */
export const resolveMicState = (activity: Activity, isHovered: boolean): MicState => {
	if (activity.isRecording || activity.isStarting) return "recording";
	if (activity.isProcessing) return "processing";
	if (activity.isConversation) return "conversation";
	return isHovered ? "hover" : "idle";
};

export interface MicTipInput {
	state: MicState;
	destination: DictationDestination;
	/** Of the note that receives the text; null without one. */
	noteTitle: string | null;
	hasSpeakerLabels: boolean;
	activationMode: ActivationMode;
	hotkeyLabel: string;
}

/** One line beside the microphone: what it does now, or what a press would do. */
export function describeMic(input: MicTipInput): string {
	const { state, destination, noteTitle, hasSpeakerLabels, activationMode, hotkeyLabel } = input;
	const title = destination === "note" && noteTitle !== null ? shorten(noteTitle, MAX_TITLE) : null;
	if (state === "recording" || state === "conversation") {
		if (title === null) return i18n.t("app.mic.recording");
		return i18n.t(hasSpeakerLabels ? "app.overlay.recordingToSpeakers" : "app.overlay.recordingTo", {
			title,
		});
	}
	if (state === "processing") {
		return title === null ? i18n.t("app.mic.processing") : i18n.t("app.overlay.transcribingTo", { title });
	}
	return [
		hasSpeakerLabels && i18n.t("app.overlay.speakerMode"),
		destination === "paste" ? i18n.t("app.overlay.pasteDestination") : title,
		activationMode === "push" ? i18n.t("app.overlay.holdToSpeak", { hotkey: hotkeyLabel }) : hotkeyLabel,
	]
		.filter(Boolean)
		.join(" · ");
}
