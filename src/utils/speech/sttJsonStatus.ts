/** What a language model that listens is asked to answer. */
export interface SttJsonStatus {
	/** Somebody speaks. */
	has_speech: boolean;
	transcription: string;
	/** The answer broke off, and so does the text. */
	truncated?: true;
}
export const STT_JSON_SCHEMA = {
	type: "object",
	properties: { has_speech: { type: "boolean" }, transcription: { type: "string" } },
	required: ["has_speech", "transcription"],
	additionalProperties: false,
} as const;

const FENCED = /^```(?:json)?\s*([\s\S]*?)\s*```$/i;

export function parseSttJsonResponse(value: unknown): SttJsonStatus | null {
	if (typeof value !== "string") return null;
	const trimmed = value.trim();
	const text = FENCED.exec(trimmed)?.[1]?.trim() ?? trimmed;
	try {
		const parsed: unknown = JSON.parse(text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1));
		const { has_speech, transcription } = parsed as Record<string, unknown>;
		if (typeof has_speech !== "boolean" || typeof transcription !== "string") return null;
		return { has_speech, transcription };
	} catch {
		return null;
	}
}

/** Such an answer is never taken for the words themselves. */
export const looksLikeSttJsonEnvelope = (value: unknown): boolean =>
	typeof value === "string" && /"(?:has_speech|transcription)"\s*:/.test(value);

/** Takes out of an answer that broke off what there is of the words. */
export function recoverTruncatedSttJson(value: unknown): SttJsonStatus | null {
	if (typeof value !== "string") return null;
	const text = value.trim().replace(/^```(?:json)?\s*/i, "");
	const opening = /"transcription"\s*:\s*"/.exec(text);
	if (!opening) return null;
	const body = /^(?:[^"\\]|\\[\s\S])*\\?/.exec(text.slice(opening.index + opening[0].length))?.[0] ?? "";
	const transcription = decodeCutString(body);
	if (transcription === null) return null;
	const said = /"has_speech"\s*:\s*(true|false)/.exec(text.slice(0, opening.index))?.[1];
	const has_speech = said ? said === "true" : transcription.trim() !== "";
	return { has_speech, transcription, truncated: true };
}

/** It may end within an escape, or between the two halves of a character. */
function decodeCutString(body: string): string | null {
	let text = body.replace(
		/\p{Cc}/gu,
		(control) => `\\u${control.charCodeAt(0).toString(16).padStart(4, "0")}`,
	);
	for (let tries = 0; tries < 3; tries++) {
		try {
			return (JSON.parse(`"${text}"`) as string).replace(/[\ud800-\udbff]$/, "");
		} catch {
			const shorter = text.replace(/\\u[\da-f]{0,3}$/i, "").replace(/\\$/, "");
			if (shorter === text) return null;
			text = shorter;
		}
	}
	return null;
}
