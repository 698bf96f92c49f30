/*
 * Runs `recognisePieces` on three tiny pieces against a scripted service. Each row gives the
 * service's answers in the order of the calls, and the test checks the outcome and that the script
 * was used up.
 */
import { expect, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { audioFileOf } from "#utils/speech/audioType.ts";
import { recognisePieces } from "./recognisePieces.ts";

const away = "ENETUNREACH";
const broken = "UND_ERR_SOCKET";
const silent = "UND_ERR_HEADERS_TIMEOUT";
const GAP = "[audio not transcribed]";

test.each<[string, answers: string[], expected: string]>([
	[
		"waits for a network that is gone for a moment",
		[broken, away, away, "One.", "Two.", "Three."],
		"One. Two. Three.",
	],
	["goes on behind a piece that got no answer", ["One.", silent, silent, "Three."], `One. ${GAP} Three.`],
	["isn't sent to the end to a service that hangs", ["One.", silent, silent, silent, silent], `One. ${GAP}`],
	["is sent once to a service that says nothing at all", [silent], "All chunks failed"],
	["fails at once where nobody is", Array(2).fill(away), "All chunks failed"],
])("a long recording %s", async (_case, answers, expected) => {
	const left = [...answers];
	const send = async () => {
		const text = left.shift() ?? "One too many.";
		// Capitals and underscores alone mark an error code, which is thrown; anything else is
		// heard as text.
		if (/^[A-Z_]+$/.test(text)) throw Object.assign(new Error(text), { code: text });
		return { text };
	};
	const pieces = Array.from({ length: 3 }, () => async () => audioFileOf(new Uint8Array(1)));
	// One piece at a time keeps the calls in order, so each answer meets the piece it was written
	// for.
	const heard = recognisePieces(pieces, { send, atOnce: 1, log: silentLog });
	// `String` turns a failure into its message, so one comparison serves both outcomes.
	expect(await heard.then(({ text }) => text, String)).toContain(expected);
	expect(left).toEqual([]);
});
