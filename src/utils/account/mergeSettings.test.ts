/*
 * Checks what a computer takes over from the account, what it leaves to other computers and what
 * still counts as unsent. The cases go through `merge`, which fills in empty records and simple
 * checks, so that each names only what matters to it. Single settings and lists come first, then
 * settings that hold only together, where one decision covers the whole group.
 */
import { expect, test } from "vitest";
import { hasUnsentSettings, mergeSettings } from "./mergeSettings.ts";

const merge = (input: Partial<Parameters<typeof mergeSettings>[0]>) =>
	mergeSettings({
		remote: {},
		local: {},
		agreed: {},
		isSetting: (name) => name !== "notASetting",
		// Plays a computer without a key for openai; other providers, the local one included, can
		// work.
		canWork: ({ provider }) => provider !== "openai",
		...input,
	});

// A setting counts as changed here when its local text differs from the agreed one, and a missing
// text differs too: with "light" agreed and nothing here, the account's "dark" stays out.
test.each([
	[
		"the account's value",
		{ remote: { theme: "dark" }, local: { theme: "light" }, agreed: { theme: "light" } },
		{ theme: "dark" },
	],
	[
		"what was changed here stays",
		{ remote: { theme: "dark" }, local: { theme: "auto" }, agreed: { theme: "light" } },
		{},
	],
	["what was removed here stays away", { remote: { theme: "dark" }, agreed: { theme: "light" } }, {}],
	[
		"lists and flags as the storage writes them",
		{ remote: { customDictionary: ["a"], advancedMode: false } },
		{ customDictionary: '["a"]', advancedMode: "false" },
	],
	["nothing without a value", { remote: { theme: null } }, {}],
	["no other entry of the storage", { remote: { notASetting: "x" } }, {}],
	[
		"nothing that belongs to another computer",
		{
			remote: {
				noteFilesEnabled: true,
				noteFilesPath: "/home/b",
				activationMode: "push",
				whisperModel: "large",
			},
		},
		{},
	],
])("taken over: %s", (_case, input, expected) => {
	expect(merge(input).taken).toEqual(expected);
});

// In the third case b is the same here as last agreed, so its absence from the account means that
// it was removed there. The word c is new here and goes in front of the account's entries: c, a.
test.each([
	["words of both", ["b", "c"], ["a", "b"], ["b"], ["a", "b", "c"]],
	["a word removed here", ["a", "b"], ["b"], ["a", "b"], ["b"]],
	["a word removed there", ["a"], ["a", "b", "c"], ["a", "b"], ["c", "a"]],
	["a new computer's own word", ["x", "y"], ["Corvalen"], undefined, ["Corvalen", "x", "y"]],
	[
		"an entry changed here",
		[{ id: 1 }, { id: 2, n: 1 }],
		[{ id: 1, n: 1 }],
		[{ id: 1 }],
		[
			{ id: 1, n: 1 },
			{ id: 2, n: 1 },
		],
	],
])("lists that were changed here and there: %s", (_case, remote, local, agreed, expected) => {
	const texts = (list?: unknown[]): Record<string, string> => (list ? { list: JSON.stringify(list) } : {});
	const { taken } = merge({ remote: { list: remote }, local: texts(local), agreed: texts(agreed) });
	// A merged list that equals the local one isn't in `taken`, so the local list is then the
	// result.
	expect(JSON.parse(taken.list ?? JSON.stringify(local))).toEqual(expected);
});

test("a shorter retention from elsewhere waits as long as it would delete recordings here", () => {
	const input = { remote: { audioRetentionDays: 1 }, local: { audioRetentionDays: "7" } };
	const same = { ...input, agreed: input.local };
	expect(merge({ ...same, keepsRetention: true })).toMatchObject({
		taken: {},
		elsewhere: ["audioRetentionDays"],
	});
	expect(merge(same)).toMatchObject({ taken: { audioRetentionDays: "1" }, elsewhere: [] });
	// Without an agreement "7" differs from nothing, so it counts as changed here and isn't held
	// back.
	expect(merge({ ...input, keepsRetention: true }).elsewhere).toEqual([]); // chosen here: the account gets it
});

test("a change made here is unsent until the account has it", () => {
	const local = { theme: "auto", noteFilesPath: "/here" };
	const { agreed } = merge({
		remote: { theme: "dark", noteFilesPath: "/there" },
		local,
		agreed: { ...local, theme: "light" },
	});
	// The agreement has moved on to the account's "dark" while "auto" stays here, and that
	// difference marks it as unsent.
	expect(hasUnsentSettings(["theme"], local, agreed)).toBe(true);
	expect(hasUnsentSettings(["noteFilesPath", "overlaySize"], local, agreed)).toBe(false);
});

const here = { useLocalWhisper: "true", transcriptionMode: "local", cloudTranscriptionProvider: "openai" };
const away = { useLocalWhisper: "false", transcriptionMode: "providers", cloudTranscriptionProvider: "groq" };
const keyless = { ...away, cloudTranscriptionProvider: "openai" };
const server = { ...away, transcriptionMode: "self-hosted", remoteTranscriptionUrl: "http://nas.local" };
test.each<[string, object, object, object, string[]]>([
	["whoever is heard here stays so", away, here, here, ["useLocalWhisper", "cloudTranscriptionProvider"]],
	[
		"and so does a server of one's own",
		away,
		server,
		server,
		["useLocalWhisper", "cloudTranscriptionProvider"],
	],
	["whoever is heard elsewhere follows", { ...away, cloudTranscriptionProvider: "mistral" }, away, away, []],
	[
		"but not back to this computer, as long as that works",
		here,
		away,
		away,
		["useLocalWhisper", "cloudTranscriptionProvider"],
	],
	["a service without its key gives way to it", here, keyless, keyless, []],
	[
		"a choice that was made here isn't mixed with another",
		{ ...here, whisperModel: "small" },
		away,
		here,
		[],
	],
	[
		"nobody is taken over who can't work here",
		keyless,
		away,
		away,
		["useLocalWhisper", "cloudTranscriptionProvider"],
	],
	[
		"another local model is no news for others",
		away,
		{ ...here, whisperModel: "small" },
		here,
		["useLocalWhisper"],
	],
])("the choice of who hears: %s", (_case, remote, local, agreed, elsewhere) => {
	const input = { remote: { ...remote }, local: { ...local }, agreed: { ...agreed } };
	const merged = merge(input as Parameters<typeof merge>[0]);
	// Compares identity, not content: a row passes one object twice to say that nothing was
	// changed here. An equal copy would make the row expect that nothing is taken.
	const isTaken = local === agreed && elsewhere.length === 0;
	expect({ ...local, ...merged.taken }).toEqual({ ...local, ...(isTaken && remote) });
	expect(merged.elsewhere).toEqual(expect.arrayContaining(elsewhere));
	// An empty `arrayContaining` matches any list, so rows that expect nothing left elsewhere need
	// this check.
	expect(merged.elsewhere.length > 0).toBe(elsewhere.length > 0);
});

test.each([
	["nobody reads here", "", "true", {}],
	["somebody does", "gemma", "true", { useCleanupModel: "true" }],
	["nobody does, and it is switched off", "", "false", { useCleanupModel: "false" }],
])("the switch for tidying up, where %s", (_case, textAgentModel, useCleanupModel, taken) => {
	// The opposite of the account's value, so that taking it over shows.
	const local = { textAgentModel, useCleanupModel: useCleanupModel === "true" ? "false" : "true" };
	const canWork = ({ model }: { model: string }) => model !== "";
	expect(merge({ remote: { useCleanupModel }, local, agreed: local, canWork }).taken).toEqual(taken);
});
