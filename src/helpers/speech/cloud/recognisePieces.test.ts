import { expect, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { audioFileOf } from "#utils/speech/audioType.ts";
import { recognisePieces } from "./recognisePieces.ts";

const away = "ENETUNREACH";
const silent = "UND_ERR_HEADERS_TIMEOUT";

test.each<[string, answers: string[], expected: string]>([
	[
		"waits for a network that is gone for a moment",
		["One.", away, away, "Two.", "Three."],
		"One. Two. Three.",
	],
	[
		"goes on behind a piece that got no answer",
		["One.", silent, "Three."],
		"One. [audio not transcribed] Three.",
	],
	["isn't sent to the end to a service that hangs", ["One.", silent, silent], "One. [audio not transcribed]"],
	["fails at once where nobody is", [away, away, away, away, away, away], "All chunks failed to transcribe"],
])("a long recording %s", async (_case, answers, expected) => {
	const left = [...answers];
	const send = async () => {
		const text = left.shift() ?? "one too many";
		if (text === away || text === silent) throw Object.assign(new Error(text), { code: text });
		return { text };
	};
	const pieces = Array.from({ length: 3 }, () => async () => audioFileOf(new Uint8Array(1)));
	const heard = recognisePieces(pieces, { send, atOnce: 1, log: silentLog });
	expect(await heard.then(({ text }) => text, String)).toContain(expected);
	expect(left).toEqual([]);
});
