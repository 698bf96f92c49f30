/*
 * Runs the handlers against the real configuration classes, which write into a fresh temporary
 * folder, while the system, the speech servers and the streams are fakes. Many tests read the .env
 * file afterwards, because that is what the next start will find. The spies are shared by all
 * tests and have their calls cleared before each one, whereas the folder, the environment object
 * and the managers are built anew.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { keys } from "#bridge/contract/keys.ts";
import { BundleMigration } from "#helpers/app/bundleMigration.ts";
import { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { SecretFile } from "#helpers/app/configuration/secretFile.ts";
import { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { sessionHandlers } from "#helpers/ipc/account/sessionHandlers.ts";
import { type EnginesNeeds, enginesHandlers } from "#helpers/ipc/speech/enginesHandlers.ts";
import { MemoryKeychain } from "#testing/memoryKeychain.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { appHandlers } from "./appHandlers.ts";
import { autoStartHandlers } from "./autoStartHandlers.ts";
import { diagnosticsHandlers } from "./diagnosticsHandlers.ts";
import { keysHandlers } from "./keysHandlers.ts";

const forgetAccess = vi.fn<() => void>();
/**
 * One spy stands behind all three streams, so its call count is the sum over them.
 */
const dictationStreams = {
	"openai-realtime": { forgetAccess },
	"assemblyai-realtime": { forgetAccess },
	"deepgram-realtime": { forgetAccess },
};
/**
 * Stopping fails each time, so the handlers under test have to cope with a server that will not
 * stop.
 */
const stopServer = vi.fn<() => Promise<void>>(() => Promise.reject(new Error("stuck")));
const servers = {
	whisperManager: { stopServer },
	parakeetManager: { stopServer },
	modelManager: { stopServer },
};
let dataPath: string;
let env: NodeJS.ProcessEnv;
let environmentManager: EnvironmentManager;
let secretCrypto: SecretCrypto;
const system = {
	openExternal: vi.fn<(url: string) => Promise<void>>(async () => {}),
	openPath: vi.fn<(path: string) => Promise<void>>(async () => {}),
	microphoneStatus: () => "denied" as const,
	askMicrophone: async () => true,
};
beforeEach(() => {
	// This forgets the recorded calls but keeps the implementations, so stopServer still rejects
	// in the next test.
	vi.clearAllMocks();
	dataPath = temporaryFolder();
	env = {};
	// The environment is a plain object, so saved keys do not leak into the process that runs the
	// tests.
	secretCrypto = new SecretCrypto(new MemoryKeychain(), dataPath, env);
	const folders = { dataPath, appPath: dataPath, resourcesPath: null };
	environmentManager = new EnvironmentManager(folders, secretCrypto, env);
});

const openKeysHandlers = () =>
	keysHandlers({ environmentManager, secretCrypto, dictationStreams, ...servers });

test("each key and enterprise setting is saved and read through its members", () => {
	const handlers = openKeysHandlers() as unknown as Record<string, (value?: string) => unknown>;
	// The names come from the contract, so a new save member that fits the pattern is tested
	// without being listed here.
	const names = Object.keys(keys).filter((name) =>
		/^save(?!All|ServerKey).*(Key|Id|Token|Bedrock|Azure|Vertex)/.test(name),
	);
	// Guards the loops below, which would pass without checking anything if the pattern matched no
	// names.
	expect(names.length).toBeGreaterThan(20);
	// Each member stores its own name, and all are saved before the first is read, so two members
	// sharing one slot would show up.
	for (const name of names) expect(handlers[name]?.(name)).toEqual({ success: true });
	for (const name of names) expect(handlers[name.replace("save", "get")]?.()).toBe(name);
	expect(forgetAccess).toHaveBeenCalledOnce(); // the connection that waits was opened with the old key
});

test("a key typed for a server is known by its address alone", () => {
	const { saveServerKey, getServerKey } = openKeysHandlers();
	// Saved with the path /v1 and found without it: the path does not count, but another host gets
	// an empty answer.
	saveServerKey("speech", "first", "http://nas:1/v1");
	expect([getServerKey("speech", "http://nas:1"), getServerKey("speech", "http://other:1")]).toEqual([
		"first",
		"",
	]);
	// An empty key for another address still makes that address the current one, as the file
	// shows.
	saveServerKey("speech", "", "http://other:1");
	expect(getServerKey("speech", "http://other:1")).toBe("");
	expect(readFileSync(join(dataPath, ".env"), "utf8")).toContain(
		"CUSTOM_TRANSCRIPTION_KEY_SERVER=http://other:1",
	);
});

test("whoever comes back to a server finds its key, unless they have removed it", () => {
	const { saveServerKey, getServerKey } = openKeysHandlers();
	const [home, office] = ["http://home:1", "http://office:1"] as const;
	const known = () => [home, office].map((server) => getServerKey("speech", server));
	// The key holds = and &, and = also parts address from key in the stored list, so it must
	// survive being written there.
	saveServerKey("speech", "h=1&", home);
	saveServerKey("speech", "o", office);
	// The same server under another purpose; the speech key for it must stay as it was.
	saveServerKey("text", "another", home);
	expect(known()).toEqual(["h=1&", "o"]);
	saveServerKey("speech", "", ""); // another provider was looked at, and no server named yet
	expect(known()).toEqual(["h=1&", "o"]);
	// Coming back to home with an empty field is a return, not a removal: the current key becomes
	// "h=1&" again.
	saveServerKey("speech", "", `${home}/v1`);
	expect([...known(), environmentManager.getCustomTranscriptionKey()]).toEqual(["h=1&", "o", "h=1&"]);
	// The same empty key now removes it, because home is already the current server.
	saveServerKey("speech", "", home);
	expect(environmentManager.getLeftServerKeys()).not.toContain("speech+http%3A%2F%2Fhome");
	// Moving to office brings its own key back, while the removed one for home stays gone.
	saveServerKey("speech", "", office);
	expect(known()).toEqual(["", "o"]);
	// An entry filed under textAgent must also be found when the key for text is asked for.
	environmentManager.saveLeftServerKeys("textAgent+http%3A%2F%2Foffice%3A1=stored"); // by any version
	expect(getServerKey("text", office)).toBe("stored");
});

test("a change of engine stops needless servers and is written once", async () => {
	const { syncStartupPreferences } = openKeysHandlers();
	const preferences = {
		useLocalWhisper: true,
		localTranscriptionProvider: "nvidia",
		model: "tdt",
		cleanupProvider: "",
		dictationAgentProvider: "",
	} as const;
	syncStartupPreferences(preferences);
	expect(readFileSync(join(dataPath, ".env"), "utf8")).toContain("PARAKEET_MODEL=tdt\n");
	// A marker in place of the real content: if the second, equal call wrote anything, the marker
	// would be gone.
	writeFileSync(join(dataPath, ".env"), "untouched");
	syncStartupPreferences(preferences);
	expect(readFileSync(join(dataPath, ".env"), "utf8")).toBe("untouched");
	// Two stops in total, although three managers share the spy and the preferences were sent
	// twice.
	expect(stopServer).toHaveBeenCalledTimes(2);
});

test("the next start warms up what Parakeet was last asked for, and nothing once it was stopped", async () => {
	const parakeetManager = {
		// The start fails on purpose, to show that the choice of engine and model is remembered
		// all the same.
		startServer: async () => ({ success: false, reason: "not yet" }),
		stopServer: async () => {},
	};
	const handlers = enginesHandlers({ parakeetManager, environmentManager } as unknown as EnginesNeeds);
	expect(await handlers.parakeetServerStart("tdt")).toMatchObject({ success: false });
	expect(env).toMatchObject({ LOCAL_TRANSCRIPTION_PROVIDER: "nvidia", PARAKEET_MODEL: "tdt" });
	await handlers.parakeetServerStop();
	expect(readFileSync(join(dataPath, ".env"), "utf8")).not.toContain("tdt");
});

/**
 * Builds the application handlers with fakes that note the language in force at the moment they
 * are refreshed, so a refresh before the change of language would be noticed.
 */
function appHub() {
	const told: string[] = [];
	const handlers = appHandlers({
		linuxKeyManager: null,
		clipboardManager: null,
		getSystemAudioAccess: null,
		linuxSession: null,
		system,
		environmentManager,
		bundleMigration: new BundleMigration(dataPath),
		windowManager: {
			isUsingGnomeHotkeys: () => false,
			isUsingHyprlandHotkeys: () => false,
			isUsingKDEHotkeys: () => false,
			refreshLocalizedUi: () => told.push(`windows ${i18nMain.language}`),
		},
		trayManager: { updateTrayMenu: () => told.push(`tray ${i18nMain.language}`) },
		oauthProtocolRegistered: Promise.resolve(true),
		oauthProtocol: "corvalen",
		getOAuthRedirectUrl: () => "corvalen://auth/callback",
	});
	return { told, handlers };
}

test("a new language reaches windows, tray and the next start", () => {
	const { told, handlers } = appHub();
	// The regional form de_DE is reduced to de, and the reduced form is what gets applied and
	// saved.
	expect(handlers.setUiLanguage("de_DE")).toEqual({ success: true, language: "de" });
	expect(told).toEqual(["windows de", "tray de"]);
	expect(readFileSync(join(dataPath, ".env"), "utf8")).toContain("UI_LANGUAGE=de\n");
	// The translations are shared by the whole module and outlive this test, so the language is
	// set back.
	handlers.setUiLanguage("en");
});

test("only web and mail addresses are handed to the system", async () => {
	const { openExternal } = appHub().handlers;
	const refused = { success: false, error: "External URL protocol not allowed" };
	// Refused before the system is reached, which is why this address does not appear in the calls
	// at the end.
	expect(await openExternal("file:///etc/passwd")).toEqual(refused);
	expect(await openExternal("mailto:a@example.com")).toEqual({ success: true });
	// Fails the next call only; its message must come back as the result's error.
	system.openExternal.mockRejectedValueOnce(new Error("no browser"));
	expect(await openExternal("https://example.com")).toEqual({ success: false, error: "no browser" });
	expect(system.openExternal.mock.calls).toEqual([["mailto:a@example.com"], ["https://example.com"]]);
});

/**
 * The platform is passed in, so these tests give the same answers on whatever system they run.
 */
const diagnosticsOn = (platform: string) =>
	diagnosticsHandlers({ app: { appPath: dataPath, dataPath, resourcesPath: null, platform }, system });

test("pages of the system's settings, or what to do where there are none", async () => {
	expect(await diagnosticsOn("darwin").openSoundInputSettings()).toEqual({ success: true });
	expect(system.openExternal).toHaveBeenCalledWith(
		"x-apple.systempreferences:com.apple.preference.sound?input",
	);
	expect(await diagnosticsOn("win32").openAccessibilitySettings()).toEqual({
		success: false,
		error: "Accessibility settings are not available on this platform.",
	});
});

test("the microphone is only asked for on macOS", async () => {
	// The fake system says "denied", so "granted" proves that Linux does not ask it.
	expect(diagnosticsOn("linux").checkMicrophoneAccess()).toEqual({ granted: true, status: "granted" });
	expect(diagnosticsOn("darwin").checkMicrophoneAccess()).toEqual({ granted: false, status: "denied" });
	expect(await diagnosticsOn("darwin").requestMicrophoneAccess()).toEqual({ granted: true });
});

test("a session is kept until the account signs out, and leaves no cookies", async () => {
	const clearCookies = vi.fn<() => Promise<void>>(async () => {});
	const tokenStore = new TokenStore(dataPath, secretCrypto);
	const accountSession = new SecretFile(join(dataPath, "account-session.bin"), secretCrypto);
	const session = { clearCookies };
	const handlers = sessionHandlers({ tokenStore, accountSession, session, dictationStreams });
	handlers.saveAccountSession("renewal");
	expect(handlers.readAccountSession()).toBe("renewal");
	handlers.saveAccountSession(null);
	expect(handlers.readAccountSession()).toBeNull();
	handlers.authSetToken("one.two.three");
	// The empty token must be ignored, not erase the one set just before.
	handlers.authSetToken("");
	expect(handlers.authGetToken()).toBe("one.two.three");
	expect(await handlers.authClearSession()).toEqual({ success: true });
	expect(handlers.authGetToken()).toBeNull();
	expect(clearCookies).toHaveBeenCalledOnce();
	// Three calls, one for each stream.
	expect(forgetAccess).toHaveBeenCalledTimes(3);
});

test("the notices file is opened where it is found", async () => {
	const { openThirdPartyNotices } = diagnosticsOn("linux");
	expect(await openThirdPartyNotices()).toEqual({ success: false, error: "NOTICES.md not found" });
	// An empty file is enough, since the handler looks only at whether it exists.
	writeFileSync(join(dataPath, "NOTICES.md"), "");
	expect(await openThirdPartyNotices()).toEqual({ success: true });
	expect(system.openPath).toHaveBeenCalledWith(join(dataPath, "NOTICES.md"));
});

test("a system that refuses to start the application at login is quoted", () => {
	// Used for reading and for setting: the first falls back to false, the second returns the
	// message.
	const refuse = () => {
		throw new Error("not allowed");
	};
	const handlers = autoStartHandlers({ app: { opensAtLogin: refuse, setLogin: refuse } });
	expect(handlers.getAutoStartEnabled()).toBe(false);
	expect(handlers.setAutoStartEnabled(true)).toEqual({ success: false, error: "not allowed" });
});
