/*
 * Checks that a missing end mark is added in the style of the text before it, that empty sentences
 * drop out, and that Japanese gets no blank.
 */
import { expect, test } from "vitest";
import { joinSentences } from "./joinSentences.ts";

test.each([
	[["Too long", "Your recording is kept."], "Too long. Your recording is kept."],
	[["It has ended.", "", "Your recording is kept."], "It has ended. Your recording is kept."],
	[["音声モデルがありません", "ここに置いてください"], "音声モデルがありません。ここに置いてください"],
	[["終了しました。", "録音は残っています。"], "終了しました。録音は残っています。"],
	[[""], ""],
])("%j in one line", (sentences, line) => {
	expect(joinSentences(...sentences)).toBe(line);
});
