/*
 * Runs the configuration manager through repeated starts over the same temporary folders and
 * in-memory keychain, which stand for what a machine keeps between runs. Each `start()` builds a
 * new environment, crypto and manager, so a value that a later start finds must have come from
 * those folders or the keychain. The cases follow secrets between `.env` and their encrypted
 * files, with the keychain open or locked and the disk refusing writes, then check which source
 * wins and what a rewrite keeps. Folders placed where files belong provoke the write failures.
 */
import { createDecipheriv } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { MemoryKeychain } from "#testing/memoryKeychain.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { PERSISTED_KEYS } from "./environmentKeys.ts";
import { EnvironmentManager } from "./environmentManager.ts";
import { SecretCrypto } from "./secretCrypto.ts";

const HEADER = "# Corvalen Environment Variables\n";
let keychain: MemoryKeychain;
let dataPath: string;
let appPath: string;
const inData = (...names: string[]) => join(dataPath, ...names);
const envFile = () => readFileSync(inData(".env"), "utf8");
const secretFile = (name: string) => inData("secure-keys", `${name}.enc`);

beforeEach(() => {
	keychain = new MemoryKeychain();
	dataPath = temporaryFolder();
	appPath = temporaryFolder();
});

/** The application started once more with the same files. */
async function start(inherited: NodeJS.ProcessEnv = {}) {
	// Has to be a new object each time: the manager loads the files only once for any one
	// environment object. The channel is also part of the keychain entry's name.
	const env: NodeJS.ProcessEnv = { CORVALEN_CHANNEL: "development", ...inherited };
	const secrets = new SecretCrypto(keychain, dataPath, env);
	const manager = new EnvironmentManager({ dataPath, appPath, resourcesPath: null }, secrets, env);
	await manager.init();
	return { manager, env, secrets };
}

test("a key lies encrypted on the disk, for its owner only, in the documented form", async () => {
	const { manager } = await start();
	expect(manager.saveOpenAIKey("sk-é")).toEqual({ success: true });
	const blob = readFileSync(secretFile("OPENAI_API_KEY"));
	expect(statSync(secretFile("OPENAI_API_KEY")).mode & 0o777).toBe(0o600);
	// 12 bytes of nonce, 16 of authentication tag and 5 of ciphertext, as `é` takes two bytes in
	// UTF-8.
	expect(blob).toHaveLength(33);
	const password = keychain.entries.get("Corvalen-development/secrets-master-key") ?? "";
	const decipher = createDecipheriv("aes-256-gcm", Buffer.from(password, "base64"), blob.subarray(0, 12));
	decipher.setAuthTag(blob.subarray(12, 28));
	expect(decipher.update(blob.subarray(28), undefined, "utf8") + decipher.final("utf8")).toBe("sk-é");
	await manager.saveAllKeysToEnvFile();
	// The encrypted copy exists, so the rewrite leaves the key out and only the header remains.
	expect(envFile()).toBe(HEADER);
	expect((await start()).manager.getOpenAIKey()).toBe("sk-é");
});

test("a fresh start doesn't touch the keychain", async () => {
	const get = vi.spyOn(keychain, "get");
	await start();
	// With no secret to move and no encrypted file to read, the start has no use for the master
	// key.
	expect(get).not.toHaveBeenCalled();
});

test("secrets move out of the .env file, the former cleanup key under its new name", async () => {
	writeFileSync(inData(".env"), "CUSTOM_REASONING_API_KEY=abc");
	const { manager } = await start();
	// Loading copies the value to the new name first; the migration then deletes the former
	// variable and encrypts what stands under the new one.
	expect(manager.getCleanupCustomKey()).toBe("abc");
	expect(existsSync(secretFile("CUSTOM_CLEANUP_API_KEY"))).toBe(true);
	expect(readFileSync(inData("secure-keys", ".migrated"), "utf8")).toBe("");
	expect(envFile()).toBe(HEADER);
});

test("when one secret can't be encrypted, the .env file stays and the next start tries again", async () => {
	const original = "# mine\nOPENAI_API_KEY=one\n\nGROQ_API_KEY=two\n";
	writeFileSync(inData(".env"), original);
	mkdirSync(secretFile("GROQ_API_KEY"), { recursive: true }); // nothing can be renamed over a folder
	const { manager } = await start();
	// Byte for byte, with the comment and the blank line: the migration gives up before the
	// sentinel and the rewrite.
	expect(envFile()).toBe(original);
	expect(existsSync(inData("secure-keys", ".migrated"))).toBe(false);
	expect([manager.getOpenAIKey(), manager.getGroqKey()]).toEqual(["one", "two"]);
	rmSync(secretFile("GROQ_API_KEY"), { recursive: true });
	await start();
	expect(envFile()).toBe(HEADER);
	// The line has left `.env` by now, so this value is decrypted from its own file.
	expect((await start()).manager.getGroqKey()).toBe("two");
});

test("a key typed into the .env file wins over the stored one and is then encrypted", async () => {
	const { manager } = await start();
	manager.saveDeepgramKey("old");
	writeFileSync(inData(".env"), "DEEPGRAM_API_KEY='new'  # from the console\n");
	// The start deletes the older encrypted copy, so the rewrite that follows finds none and
	// encrypts `new` before dropping the line. The quotes and the comment behind them aren't part
	// of the value.
	expect((await start()).manager.getDeepgramKey()).toBe("new");
	expect(envFile()).toBe(HEADER);
	expect((await start()).manager.getDeepgramKey()).toBe("new");
});

test("without a key store, keys lie in the owner's .env file until there is one", async () => {
	await start().then(({ manager }) => manager.saveGroqKey("before"));
	// With both changed, encryption is unavailable and a save has to fall back to the `.env` file.
	Object.assign(keychain, { isLocked: true, hasStringEncryption: false });
	const { manager } = await start();
	// Also deletes the encrypted `before`, which would otherwise remain as an outdated copy.
	expect(manager.saveGroqKey("meanwhile")).toEqual({ success: true });
	expect(envFile()).toBe(`${HEADER}GROQ_API_KEY=meanwhile\n`);
	expect(statSync(inData(".env")).mode & 0o777).toBe(0o600);
	keychain.isLocked = false;
	expect((await start()).manager.getGroqKey()).toBe("meanwhile");
	expect(envFile()).toBe(HEADER);
});

test("a key that was typed while the keychain was closed leaves the readable file once it is open", async () => {
	// Must precede the save, which starts the interval that looks at the keychain again.
	vi.useFakeTimers();
	Object.assign(keychain, { isLocked: true, hasStringEncryption: false });
	const { manager } = await start();
	manager.saveOpenAIKey("sk-1");
	// The first look finds the keychain still locked and leaves the file as it is.
	vi.advanceTimersByTime(60_000);
	expect(envFile()).toContain("sk-1");
	keychain.isLocked = false;
	vi.advanceTimersByTime(60_000);
	// The rewrite clears the interval and, with no readable key left, starts no other.
	expect([envFile(), vi.getTimerCount()]).toEqual([HEADER, 0]);
	vi.useRealTimers();
	expect((await start()).manager.getOpenAIKey()).toBe("sk-1");
});

test("a key that lies behind a locked keychain is there once the user has unlocked it", async () => {
	keychain.hasStringEncryption = false;
	(await start()).manager.saveOpenAIKey("sk-1");
	keychain.isLocked = true;
	const { manager } = await start();
	// The key is still unread here, so this rewrite has no value for it; the encrypted file is
	// left alone.
	await manager.saveAllKeysToEnvFile();
	expect(manager.getOpenAIKey()).toBe("");
	keychain.isLocked = false;
	// The getter itself tries the decryption again for a secret marked as unread, so no new start
	// is needed.
	expect(manager.getOpenAIKey()).toBe("sk-1");
	await manager.saveAllKeysToEnvFile();
	expect(envFile()).toBe(HEADER);
});

test.each([[false], [true]])("a deleted key doesn't come back (locked keychain: %s)", async (isLocked) => {
	await start().then(({ manager }) => manager.saveMistralKey("gone"));
	Object.assign(keychain, { isLocked, hasStringEncryption: !isLocked });
	// Deleting removes the encrypted file without decrypting it, which is why it works with a
	// locked keychain too.
	await start().then(({ manager }) => manager.saveMistralKey(""));
	Object.assign(keychain, { isLocked: false, hasStringEncryption: true });
	expect((await start()).manager.getMistralKey()).toBe("");
});

test("a save that can't reach the disk says so; the value holds for this run", async () => {
	const { manager } = await start();
	mkdirSync(inData(".env"));
	// Needs no `recursive`, since the start has already created `secure-keys`.
	mkdirSync(secretFile("OPENAI_API_KEY"));
	expect(manager.saveDictationKey("F8")).toMatchObject({ success: false });
	expect(manager.saveOpenAIKey("sk")).toMatchObject({ success: false });
	// Unlike the savers, this method doesn't turn the error into a result, so callers have to
	// catch it.
	await expect(manager.saveAllKeysToEnvFile()).rejects.toThrow("EISDIR");
	expect([manager.getDictationKey(), manager.getOpenAIKey()]).toEqual(["F8", "sk"]);
});

test("sources: the data folder's file wins, but never over the channel; baked values only fill gaps", async () => {
	writeFileSync(inData(".env"), "CORVALEN_CHANNEL=staging\nDICTATION_KEY=F8\nSUPABASE_URL=https://mine\n");
	// Files in the application folder only fill gaps: F8 from the data folder beats F1 and F9,
	// while the inherited F2 beats F10.
	writeFileSync(join(appPath, ".env"), "DICTATION_KEY=F9\nMEETING_KEY=F10\n");
	mkdirSync(join(appPath, "dist", "page"), { recursive: true });
	const baked = {
		VITE_SUPABASE_URL: "https://baked",
		R2_UPDATE_URL: "https://updates",
		VITE_SUPABASE_ANON_KEY: "",
	};
	writeFileSync(join(appPath, "dist", "page", "runtime-env.json"), JSON.stringify(baked));
	const { env } = await start({ DICTATION_KEY: "F1", MEETING_KEY: "F2" });
	// Compares the whole environment, which also shows that the empty baked value created no
	// variable.
	expect(env).toEqual({
		CORVALEN_CHANNEL: "development",
		DICTATION_KEY: "F8",
		MEETING_KEY: "F2",
		SUPABASE_URL: "https://mine",
		R2_UPDATE_URL: "https://updates",
	});
});

test("a second manager doesn't undo what isn't written yet", async () => {
	writeFileSync(inData(".env"), "BEDROCK_REGION=eu\n");
	const { manager, env, secrets } = await start();
	// A region isn't written at once, so the file still says `eu`. The second manager shares the
	// environment object and skips loading, which would bring that back.
	manager.saveBedrockRegion("us");
	const second = new EnvironmentManager({ dataPath, appPath, resourcesPath: null }, secrets, env);
	expect(second.getBedrockRegion()).toBe("us");
});

test("a rewrite gives every value back, keeps the order and drops the rest", async () => {
	writeFileSync(inData(".env"), "# note\nOTHER=1\nCORVALEN_LOG_LEVEL=debug\nAGENT_KEY=F7\n");
	const { manager, env } = await start();
	// Values that test the quoting: `a#b` can stand bare, while outer spaces, a `#` after a space
	// and enclosing quotes would be lost without quotes around them.
	const odd = {
		VERTEX_PROJECT: "a#b",
		VERTEX_LOCATION: " a  # b ",
		BEDROCK_REGION: '"quoted"',
		BEDROCK_PROFILE: "it's",
		AZURE_OPENAI_DEPLOYMENT: "pasted\u2028with\u2029more #than seen",
	};
	// Set past the savers, so the rewrite itself has to leave out the value with the line break.
	Object.assign(env, odd, { R2_UPDATE_URL: "x\nPATH=/evil" });
	expect(manager.saveAzureEndpoint("x\rPATH=/evil")).toMatchObject({ success: false });
	expect(manager.getAgentKey()).toBe("F7");
	manager.saveAgentKey("F6");
	expect(
		envFile()
			.split("\n")
			.map((line) => line.split("=")[0]),
	).toEqual([
		"# Corvalen Environment Variables",
		...PERSISTED_KEYS.filter((name) => name in odd || name === "CHAT_AGENT_KEY"),
		"CORVALEN_LOG_LEVEL",
		"",
	]);
	// `AGENT_KEY` is gone: its value was taken over as `CHAT_AGENT_KEY`, and the rewrite wrote
	// only that name.
	const kept = { CHAT_AGENT_KEY: "F6", CORVALEN_LOG_LEVEL: "debug", CORVALEN_CHANNEL: "development" };
	expect((await start()).env).toEqual({ ...odd, ...kept });
});

test("what stands under a former name outlives a rewrite", async () => {
	await start();
	writeFileSync(inData(".env"), "AGENT_KEY=F7\nCUSTOM_REASONING_API_KEY=abc\n");
	const { manager } = await start();
	expect([manager.getAgentKey(), manager.getCleanupCustomKey()]).toEqual(["F7", "abc"]);
	// Saving an unrelated setting rewrites the file, which drops both former names; the values
	// survive because loading had copied them to the new ones.
	manager.saveDictationKey("F8");
	const next = await start();
	expect([next.manager.getAgentKey(), next.manager.getCleanupCustomKey()]).toEqual(["F7", "abc"]);
	next.manager.saveCleanupCustomKey("");
	writeFileSync(inData(".env"), "CUSTOM_REASONING_API_KEY=abc\n");
	// A secret's save normally leaves `.env` alone, but here the former name is still in it and
	// would restore `abc` at the next start, so the save rewrites the file.
	await start().then((again) => again.manager.saveCleanupCustomKey(""));
	expect((await start()).manager.getCleanupCustomKey()).toBe("");
});

test("settings with fixed values read anything else as their default", async () => {
	const { manager, env } = await start({ PANEL_START_POSITION: "top" });
	expect([manager.getPanelStartPosition(), manager.getOverlaySize()]).toEqual(["bottom-right", "medium"]);
	// The cast lets an invalid mode past the compiler; the save turns it into the default before
	// storing it.
	manager.saveActivationMode("hold" as "tap");
	manager.saveStartMinimized(true);
	expect(manager.saveUiLanguage("pt_BR")).toEqual({ success: true, language: "pt" });
	expect(env).toMatchObject({ ACTIVATION_MODE: "tap", START_MINIMIZED: "true", UI_LANGUAGE: "pt" });
	expect(manager.getStartMinimized()).toBe(true);
});
