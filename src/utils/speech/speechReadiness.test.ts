/*
 * Follows what was found on the machine through decideReadiness to the words people read. The
 * first table runs both steps for speech; the second hands finished states straight to
 * describeReadiness in its "text" role. Expectations are parts of the translated text, so a change
 * of wording can break them.
 */
import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import type { EngineSetup, ModelDownload, SpeechReadiness } from "#types/speechReadiness.ts";
import { decideReadiness, describeReadiness } from "./speechReadiness.ts";

const { t } = createTranslator({ returnEmptyString: true });
/**
 * A cure becomes the detail when there is no problem to tell, so the engine's path and FFmpeg's
 * command reappear in the expected words.
 */
const cures = { engine: "/bin/engine", model: "/models/base.bin", ffmpeg: "apt install ffmpeg" };
const everything = { engine: true, model: true, ffmpeg: true };
const nothing = { engine: false, model: false, ffmpeg: false };
/**
 * 57 of 142 is 40.1 percent, shown rounded down as 40.
 */
const fetching = { state: "fetching", received: 57, total: 142 } as const;

// After the two ready rows these follow the order of the checks: engine, model, FFmpeg. The first
// one lacking decides, so a running download goes unmentioned while the engine is missing.
test.each<[string, object, EngineSetup["engine"] | null, ModelDownload | null, string]>([
	["nothing", everything, null, null, "ready"],
	["nothing, whatever is said of it", everything, "building", fetching, "ready"],
	["an engine that is being built, first of all", nothing, "building", fetching, "This takes about a minute"],
	["an engine that can't be built", nothing, "failed", fetching, "missing. No cmake"],
	["an engine that nobody builds", nothing, null, null, "Corvalen looks for it here: /bin/engine"],
	["an engine that has gone", nothing, "ready", null, "Corvalen looks for it here: /bin/engine"],
	["a model on its way", { engine: true }, null, fetching, "Speech model: 40%. It is being downloaded"],
	["a model of unknown size", { engine: true }, null, { ...fetching, total: 0 }, "Speech model: 0%"],
	[
		"a model without a network",
		{ engine: true },
		null,
		{ state: "offline" },
		"as soon as there is a network",
	],
	[
		"a model that can't be fetched",
		{ engine: true },
		null,
		{ state: "failed", problem: "HTTP 404" },
		"missing. Server error",
	],
	["a model that nobody fetches", { engine: true }, null, null, "Download it in the model setup"],
	["FFmpeg", { engine: true, model: true }, null, fetching, "This installs it: apt install ffmpeg"],
])("speech waits for %s", (_case, has, engine, download, expected) => {
	// Null stands for an engine that nobody builds; a problem comes only with a failed build.
	const setup = engine && { engine, ...(engine === "failed" && { problem: "No cmake" }) };
	// Rows name only what is there; the rest stays false from `nothing`.
	const found = { has: { ...nothing, ...has }, cures, engine: setup, download };
	const words = describeReadiness(decideReadiness(found), t);
	expect(words ? `${words.title}. ${words.description}` : "ready").toContain(expected);
});

test.each<[SpeechReadiness, string]>([
	[{ state: "building" }, "The language engine is being built"],
	[
		{ state: "missing", what: "engine", reason: "failed", detail: "No git" },
		"The language engine is missing. No git",
	],
	[fetching, "Language model: 40%. It is being downloaded. Until then your words arrive as they were heard."],
	[
		{ state: "missing", what: "model", reason: "absent", detail: "" },
		"The language model is missing. Your words arrive as they were heard.",
	],
])("a language model holds nobody up: $0.state", (readiness, expected) => {
	// Only the ready state gives null, and no row has it.
	const { title, description } = describeReadiness(readiness, t, "text")!;
	expect(`${title}. ${description}`).toContain(expected);
});
