import type { SystemAudioStrategy } from "#types/platform.ts";

export type SpeakerDictationSupport =
	| { supported: true }
	/** "renderer-only": the computer's sound could be had, but only by asking the user to share a screen each time. */
	| { supported: false; reason: "renderer-only" | "unsupported" };

/** The microphone is its owner's: others are heard in the computer's sound, which the main process must start by itself. */
export function getSpeakerDictationSupport(strategy?: SystemAudioStrategy): SpeakerDictationSupport {
	if (strategy === "native" || strategy === "portal-helper") return { supported: true };
	const isAsking = strategy === "loopback" || strategy === "browser-portal";
	return { supported: false, reason: isAsking ? "renderer-only" : "unsupported" };
}
export const canSpeakerDictationLabel = (strategy?: SystemAudioStrategy): boolean =>
	getSpeakerDictationSupport(strategy).supported;
