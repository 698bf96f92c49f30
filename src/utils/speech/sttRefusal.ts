/** A longer text is a transcript, whatever phrase stands in it. */
const MAX_REFUSAL_LENGTH = 500;

/** What chat models say instead of a transcript. */
const REFUSAL_PATTERNS = [
	/\b(?:i'm|i am) sorry\b/,
	/\bcannot process audio\b/,
	/\bcan'?t process audio\b/,
	/\bcannot transcribe\b/,
	/\bcan'?t transcribe\b/,
	/\bunable to (?:process|transcribe|hear)\b/,
	/\bno speech (?:present|detected|found)\b/,
	/\bdoes not contain (?:any )?speech\b/,
	/\btext-based interactions?\b/,
	/\bcapabilities are limited\b/,
	/\bas an ai (?:language )?model\b/,
	/\b(?:i'm|i am) (?:an? )?(?:ai|language model|assistant)\b/,
	/\baudio (?:file|clip|provided).{0,40}(?:empty|silent|no speech)\b/,
].map((pattern) => new RegExp(pattern, "i"));

/** A remark about a sound: "[BLANK_AUDIO]", "(laughs)". */
const ANNOTATION_TOKEN = /[[(][^[\]()]{0,40}[\])]/g;

/** Only for engines that chat: people do dictate "I'm sorry". */
export function isLikelySttRefusalOrCommentary(text: unknown): boolean {
	const said = typeof text === "string" ? text.trim() : "";
	return said.length <= MAX_REFUSAL_LENGTH && REFUSAL_PATTERNS.some((pattern) => pattern.test(said));
}

/** Nothing but remarks about sounds. */
export function isTranscriptionAnnotationOnly(text: unknown): boolean {
	const said = typeof text === "string" ? text.trim() : "";
	return /^[[(]/.test(said) && /^[\s.,!?;:-]*$/.test(said.replace(ANNOTATION_TOKEN, " "));
}
