// @vitest-environment happy-dom
import { beforeAll, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import { captureLlmConfig, captureSttConfig } from "#utils/catalogue/presets/modelPresets.ts";
import { readBy, textChoiceOf, whoReads } from "#utils/reasoning/whoReads.ts";
import { byService, onThisComputer, whoHears } from "#utils/speech/whoHears.ts";

// Gives the account a session, so that a pull goes on as for somebody who is signed in.
vi.mock("#renderer/account/authProvider.ts", () => ({
	getSession: async () => ({ access_token: "token" }),
	isAccountGone: async () => false,
}));

const LOCAL_MODEL = "gemma-3-1b-it-q4_k_m";
/** Of the account, as another computer has written them. */
let account: object = {};
/**
 * Each model named here is reported as downloaded; without arguments the list is empty.
 */
const listOf = (...models: string[]) => ({
	success: true,
	cache_dir: "",
	models: models.map((model) => ({ success: true, model, downloaded: true })),
});
/**
 * What this computer has: one speech model, `base`, and one language model. `syncPullSettings`
 * reads `account` at the time of the call, so assigning that variable is enough to change what the
 * next pull brings.
 */
const members = {
	listWhisperModels: async () => listOf("base"),
	listParakeetModels: async () => listOf(),
	modelGetAll: async () => [{ id: LOCAL_MODEL, isDownloaded: true }],
	syncPullSettings: async () => ({ settings: account }),
} as unknown as Partial<AppBridge>;

let initial: SettingsValues;
let desk: Awaited<ReturnType<typeof load>>;
/**
 * The modules are imported after the window has been opened with its bridge members. All tests
 * share the one result, so each has to reset the state with `begin`.
 */
async function load() {
	const window = await openTestWindow(members);
	const [engines, presets, installs, { useAccountState }, { settingsSyncService }] = await Promise.all([
		import("./chooseEngines.ts"),
		import("./presetSettings.ts"),
		import("./presetInstall.ts"),
		import("#renderer/account/accountState.ts"),
		import("#renderer/account/settingsSyncService.ts"),
	]);
	useAccountState.setState({ isLoaded: true, user: { id: "ada" } });
	return { ...window, ...engines, ...presets, ...installs, settingsSyncService };
}
beforeAll(async () => {
	// The callback is the last argument of a lock request, whether or not options stand before it.
	// It runs at once, and nothing is really locked.
	const request = (_name: string, ...work: unknown[]) => (work.at(-1) as () => unknown)();
	Object.defineProperty(navigator, "locks", { value: { request }, configurable: true });
	desk = await load();
	initial = desk.getSettings();
});

const NAS = "http://nas.local/v1";
const speechAt = (provider: string, address = "") =>
	({
		useLocalWhisper: false,
		transcriptionMode: address ? "self-hosted" : "providers",
		cloudTranscriptionProvider: provider,
		cloudTranscriptionModel: "m",
		cloudTranscriptionBaseUrl: address,
	}) as const;
/**
 * The address goes into both URL fields, so it is found whichever of them the mode makes count.
 */
const textAt = (provider: string, address = "") =>
	({
		textAgentMode: address ? "self-hosted" : "providers",
		textAgentProvider: provider,
		textAgentModel: "m",
		textAgentCloudMode: "byok",
		textAgentCloudBaseUrl: address,
		textAgentRemoteUrl: address,
		cleanupProvider: provider,
		cleanupModel: "m",
	}) as const;
const at = (provider: string, address?: string) => ({
	...speechAt(provider, address),
	...textAt(provider, address),
});
const local = { useLocalWhisper: true, transcriptionMode: "local", textAgentMode: "local" } as const;

/**
 * Speech comes first, then text, and an address wins over the provider's name. So `at("groq")`
 * gives "groq groq", and `at("custom", NAS)` gives the address twice.
 */
const inForce = (settings: SettingsValues) =>
	[whoHears(settings), whoReads(textChoiceOf(settings))]
		.map(({ provider, address }) => address || provider)
		.join(" ");

const choose = (provider: string, model = "m") =>
	desk.chooseEngines({
		speech: byService(provider, model),
		text: readBy(provider, model),
	});
/**
 * Auto sync is stopped after each pull, so that it can't reach into the next case.
 */
const pull = async (settings: object) => {
	account = settings;
	await desk.settingsSyncService.pullFromCloud();
	desk.settingsSyncService.stopAutoSync();
};
/** Of all keys, only Groq's is here. */
function begin(state: object) {
	localStorage.clear();
	localStorage.setItem("_providerSettingsMigrated", "1");
	// Lays the values captured before the first test over whatever the last case left, so the
	// order of cases doesn't matter.
	desk.useSettingsStore.setState({ ...initial, groqApiKey: "gsk" });
	desk.getSettings().setTogether(state);
}
/**
 * Each way tries to change who hears and reads. The last one must change nothing in any row,
 * because the test then opens a new window on the settings it has left; add others above it.
 */
const WAYS = {
	"a look at Groq": () => choose("groq", ""),
	"OpenAI without its key": () => choose("openai"),
	Groq: () => choose("groq"),
	"this computer": () =>
		desk.chooseEngines({ speech: onThisComputer("whisper", "base"), text: readBy("local", LOCAL_MODEL) }),
	"a preset for OpenAI": () => {
		// These settings are never put in force: they serve only to capture a preset, which
		// `choiceOf` turns back into a choice.
		const settings = { ...initial, ...at("openai") };
		const engines = {
			stt: captureSttConfig(settings),
			llm: captureLlmConfig(whoReads(textChoiceOf(settings))),
		};
		desk.chooseEngines(desk.choiceOf({ id: "office", name: "Office", ...engines }));
	},
	"another computer's OpenAI": () => pull(at("openai")),
	"another computer's Groq": () => pull(at("groq")),
	"another computer's own models": () =>
		pull({ ...local, textAgentProvider: "local", textAgentModel: "big" }),
	"another computer's server": () => pull(at("custom", "https://gateway.example")),
};
type Changes = Partial<Record<keyof typeof WAYS, string>>;
/**
 * These two succeed from every starting point, since Groq's key and both local models are here.
 */
const chosen: Changes = { Groq: "groq groq", "this computer": "local local" };
/**
 * Where the service in force has no key, the account's Groq is taken over as well.
 */
const toGroq: Changes = { ...chosen, "another computer's Groq": "groq groq" };

// A row holds its name, the starting state, who is expected to stay, and the ways that change
// this. In the row without a key, the other computer's own models give "local openai": speech
// moves here, where `base` is present, but the text model `big` isn't on this computer, so OpenAI
// keeps the reading.
test.each<[string, object, stays: string, Changes]>([
	["this computer", {}, "local local", chosen],
	["a service", at("groq"), "groq groq", chosen],
	[
		"a service without its key",
		at("openai"),
		"openai openai",
		{ ...toGroq, "another computer's own models": "local openai" },
	],
	["a server of one's own", at("custom", NAS), `${NAS} ${NAS}`, chosen],
	[
		"the same as an earlier version has written it",
		{
			...speechAt("openai"),
			transcriptionMode: "self-hosted",
			remoteTranscriptionUrl: NAS,
			...textAt("groq"),
		},
		`${NAS} groq`,
		chosen,
	],
])("%s hears and reads until somebody is chosen who can", async (_case, state, stays, changes) => {
	const after: Record<string, string> = {};
	for (const [way, change] of Object.entries(WAYS)) {
		// The state comes last and may name another text model; the empty state of the first row
		// keeps the local one.
		begin({ textAgentModel: LOCAL_MODEL, ...state });
		// Open choices are followed only while the way runs, and no longer when the next one
		// begins afresh.
		const close = desk.followOpenChoices();
		await change();
		close();
		after[way] = inForce(desk.getSettings());
	}
	// Everything is first expected to stay, then the row's exceptions are laid over it. For the
	// first row, only "Groq" and "this computer" differ from "local local", so a new way needs an
	// entry only where it changes something.
	const expected = Object.keys(WAYS).map((way) => [way, stays]);
	expect(after).toEqual({ ...Object.fromEntries(expected), ...changes });
	const { getSettings } = await openTestWindow(members);
	expect(inForce(getSettings())).toBe(stays); // the last way is one that changes nothing, and a restart is another
});

test("a key that is typed for something else brings nobody in whom another computer has chosen before", async () => {
	begin(at("groq"));
	// Without a key the account's OpenAI is not taken. The key alone doesn't bring it in either,
	// as the account still names the same choice as before. Only when the account has gone to Groq
	// and back is OpenAI a new choice, and by then its key is here.
	const after: string[] = [];
	for (const [key, provider] of [
		["", "openai"],
		["sk", "openai"],
		["sk", "groq"],
		["sk", "openai"],
	] as const) {
		desk.useSettingsStore.setState({ openaiApiKey: key });
		await pull(at(provider));
		after.push(inForce(desk.getSettings()));
	}
	expect(after).toEqual(["groq groq", "groq groq", "groq groq", "openai openai"]);
});

test("a preset on its way comes, though another computer changes its own choice meanwhile", async () => {
	begin(at("groq"));
	// The initial settings stand for this computer, so the preset made of them is the "local
	// local" expected at the end.
	const engines = { stt: captureSttConfig(initial), llm: captureLlmConfig(whoReads(textChoiceOf(initial))) };
	await desk.installPreset({ id: "here", name: "Here", ...engines }, async () => {
		// The pull happens inside the callback, while the install is still waiting for it. It
		// changes the speech model but no provider, and the preset must win all the same.
		await pull({ ...at("groq"), cloudTranscriptionModel: "another" });
		return true;
	});
	expect(inForce(desk.getSettings())).toBe("local local");
});
