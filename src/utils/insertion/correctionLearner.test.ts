import { expect, test } from "vitest";
import { extractCorrections } from "./correctionLearner.ts";

const LETTER = "Hi all,\nfix the turmeric order\nThanks, and see you at the market tomorrow morning";

test.each([
	["one word", "move it to the stagging server", "move it to the staging server", ["staging"]],
	["two at once", "buy fenel and tumeric", "buy fennel and turmeric", null],
	["the only word", "stagging", "staging", null],
	[
		"the next patient's record",
		"Frau Schmidt kommt wegen Husten und Fieber",
		"Frau Schmitz kommt wegen Rücken und Fieber",
		null,
	],
	["two words made one", "the photo synthesis step", "the photosynthesis step", ["photosynthesis"]],
	["three in a row are no pairs", "buy fenel tumeric sinamon now", "buy fennel turmeric cinnamon now", []],
	["known already", "add the cardamon seeds", "add the Cardamom seeds", []],
	["another case", "visit paris soon", "visit Paris soon", []],
	["a number", "release it in 2023", "release it in 2024", []],
	["a dose", "take 0.5mg of it", "take 1.5mg of it", []],
	["another day", "come to us on Monday", "come to us on Friday", []],
	["another first letter", "please ask Cathy today", "please ask Kathy today", ["Kathy"]],
	["one more", "send the letter today", "send the letters today", []],
	["a word that somebody begins behind it", "there are only two", "there are only twor", []],
	["another word was meant", "paint the wall blue", "paint the wall green", []],
	["too short", "we go too", "we do too", []],
	["more was written", "book a room for Thursday", "book a room for Thursday at ten", []],
	["within a letter", "fix the tumeric order", LETTER, ["turmeric"]],
	["a letter that holds it unchanged", "fix the turmeric order", LETTER, []],
	["another letter", "please call the plumber now", LETTER, null],
	["punctuation around it", "send the e-mal, please", "send the “e-mail”, please", ["e-mail"]],
	["a mark at its end", "मुझे हिन्दि बहुत पसंद है", "मुझे हिन्दी बहुत पसंद है", ["हिन्दी"]],
	[
		"a sentence without blanks is no word",
		"今日は斎藤さんと会います 明日は東京へ行きます 楽しみです",
		"今日は斉藤さんと会います 明日は東京へ行きます 楽しみです",
		[],
	],
	["nothing left", "move it", "", []],
])("%s", (_case, pasted, field, expected) => {
	expect(extractCorrections(pasted, field, ["CARDAMOM"])).toEqual(expected);
});

test("words that are put right one after the other", () => {
	const [pasted, former] = ["buy fenel and tumeric now", "buy fennel and tumeric now"];
	expect(extractCorrections(pasted, "buy fennel and turmeric now", ["fennel"], former)).toEqual(["turmeric"]);
});
