/*
 * Searches the index with the program's own texts and then with a made-up translation, and
 * compares the ids found, order included.
 */
import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import { searchSettings } from "./searchSettings.ts";

const { t } = createTranslator({ returnEmptyString: true });
/**
 * Translates one title and gives a filler for the rest, so no English text from the screen is
 * there to be found.
 */
const german = (key: unknown) => (key === "settingsPage.general.microphone.title" ? "Mikrofon" : "…");

// A hit in an entry's own words comes before one in its rows, and a query of blanks finds nothing.
test.each([
	["AUDIO", ["microphone", "sound-effects", "audio-retention", "permissions", "speech-to-text", "developer"]],
	["hotkey", ["hotkeys", "dictation-hotkey", "record-hotkey", "chat-hotkey"]],
	["overlay size", ["floating-icon"]],
	["interface language", ["language"]],
	["after pasting", ["clipboard"]],
	["paste automatically", ["clipboard", "audio-retention"]],
	["groq", ["speech-to-text", "language-models"]],
	["api key", ["speech-to-text", "language-models"]],
	["sign out login", ["account"]],
	["audio-ret", ["audio-retention"]],
	["members", []],
	["  ", []],
])("%s", (query, ids) => {
	expect(searchSettings(query, (key) => t(key as "common.cancel")).map(({ id }) => id)).toEqual(ids);
});

test("a dozen at most, the first of the index", () => {
	const found = searchSettings("a", (key) => t(key as "common.cancel"));
	expect([found.length, found[0]?.id, found[11]?.id]).toEqual([12, "account", "dictation-hotkey"]);
});

// "input device" is found without any translation, because keywords and ids are searched as they
// stand in the index.
test("another language is searched by its own words and by the English ones", () => {
	expect(searchSettings("mikro", german).map(({ id }) => id)).toEqual(["microphone"]);
	expect(searchSettings("input device", german).map(({ id }) => id)).toEqual(["microphone"]);
});
