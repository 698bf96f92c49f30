import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import type { SpeechSetup } from "#types/speechReadiness.ts";
import { decideReadiness, describeReadiness } from "./speechReadiness.ts";

const { t } = createTranslator({ returnEmptyString: true });
const cures = { engine: "/bin/engine", model: "/models/base.bin", ffmpeg: "apt install ffmpeg" };
const everything = { engine: true, model: true, ffmpeg: true };
const nothing = { engine: false, model: false, ffmpeg: false };
const setup: SpeechSetup = { engine: "building", model: "fetching", received: 57, total: 142 };

test.each<[string, object, Partial<SpeechSetup> | null, string]>([
	["nothing", everything, null, "ready"],
	["nothing, whatever the set-up says", everything, {}, "ready"],
	[
		"an engine that is being built, first of all",
		nothing,
		{},
		"The speech engine is being built. This takes",
	],
	["an engine that can't be built", nothing, { engine: "failed", problem: "No cmake" }, "missing. No cmake"],
	["an engine that nobody builds", nothing, null, "Corvalen looks for it here: /bin/engine"],
	["an engine that has gone", nothing, { engine: "ready" }, "Corvalen looks for it here: /bin/engine"],
	["a model on its way", { engine: true }, {}, "Speech model: 40%. It is being downloaded"],
	["a model of unknown size", { engine: true }, { total: 0 }, "Speech model: 0%"],
	["a model without a network", { engine: true }, { model: "offline" }, "as soon as there is a network"],
	["a model that can't be fetched", { engine: true }, { model: "failed", problem: "404" }, "missing. 404"],
	["a model that nobody fetches", { engine: true }, { model: "ready" }, "Put it here: /models/base.bin"],
	["FFmpeg", { engine: true, model: true }, {}, "This installs it: apt install ffmpeg"],
])("speech waits for %s", (_case, has, change, expected) => {
	const found = { has: { ...nothing, ...has }, cures, setup: change && { ...setup, ...change } };
	const words = describeReadiness(decideReadiness(found), t);
	expect(words ? `${words.title}. ${words.description}` : "ready").toContain(expected);
});

test("the language engine has words of its own", () => {
	const building = describeReadiness({ state: "building" }, t, "language");
	expect(building?.title).toBe("The language engine is being built");
	const absent = { state: "missing", what: "engine", reason: "failed", detail: "No git" } as const;
	expect(describeReadiness(absent, t, "language")).toEqual({
		title: "The language engine is missing",
		description: "No git",
	});
});
