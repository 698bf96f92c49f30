/*
 * Runs the calendar token store on real files in a temporary folder, with a keychain held in
 * memory. Every test begins with a new folder, keychain and store. Calling `open` again builds
 * another store over the same two, so what it knows has to come from the disk.
 */
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { MemoryKeychain } from "#testing/memoryKeychain.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { CalendarTokenStore } from "./accounts.ts";
import { createGoogleCalendarTokenStore } from "./googleCalendarTokenStore.ts";

let dataPath: string;
let folder: string;
let keychain: MemoryKeychain;
let tokens: CalendarTokenStore;
/** As the next start of the application does. */
const open = () =>
	createGoogleCalendarTokenStore(dataPath, new SecretCrypto(keychain, dataPath, {}, silentLog), silentLog);
beforeEach(() => {
	dataPath = temporaryFolder();
	folder = join(dataPath, "secure-keys/google-calendar");
	keychain = new MemoryKeychain();
	// Comes last, since `open` uses the folder and the keychain set above.
	tokens = open();
});

test("secrets are encrypted for their owner alone, and an empty one erases nothing", () => {
	expect(tokens.writeTokens("a@x.y", { access_token: "one", refresh_token: "keep" })).toEqual({
		success: true,
	});
	// The access token is trimmed and replaced, while the empty refresh token leaves `keep` in
	// place.
	tokens.writeTokens("a@x.y", { access_token: " two ", refresh_token: "" });
	expect(tokens.readTokens("a@x.y")).toEqual({ access_token: "two", refresh_token: "keep" });
	// Latin-1 turns each byte into one character, so encrypted bytes can be searched as text.
	expect(readFileSync(join(folder, "tokens.enc"), "latin1")).not.toContain("keep");
	// The mask drops the bits for the file type and leaves the permissions.
	expect(statSync(join(folder, "tokens.enc")).mode & 0o777).toBe(0o600);
	// Blank counts as empty, and this account holds nothing that could be kept.
	expect(tokens.writeTokens("b@x.y", { access_token: " " })).toMatchObject({ code: "NO_TOKENS" });
});

test("the file goes with its last account", () => {
	for (const email of ["a@x.y", "b@x.y"]) tokens.writeTokens(email, { access_token: email });
	tokens.keepTokensOf(["b@x.y"]);
	expect([tokens.readTokens("a@x.y"), tokens.readTokens("b@x.y")]).toEqual([null, { access_token: "b@x.y" }]);
	// With the keychain locked, keeping some accounts fails because the file must be opened first.
	// Keeping none deletes the folder unread.
	Object.assign(keychain, { isLocked: true, hasStringEncryption: false });
	expect(open().keepTokensOf(["c@x.y"])).toMatchObject({ success: false });
	expect(open().keepTokensOf([])).toEqual({ success: true });
	expect(existsSync(folder)).toBe(false);
	// Nothing is left on disk by now: a missing file counts as no accounts, and deleting it again
	// is no error.
	expect([tokens.keepTokensOf(["b@x.y"]), tokens.removeAll()]).toEqual([
		{ success: true },
		{ success: true },
	]);
});

test("a file that can't be opened is set aside, not overwritten", () => {
	tokens.writeTokens("a@x.y", { access_token: "one" });
	const unreadable = Buffer.alloc(60, 200);
	writeFileSync(join(folder, "tokens.enc"), unreadable);
	expect(tokens.writeTokens("b@x.y", { access_token: "two" })).toEqual({ success: true });
	expect(tokens.readTokens("b@x.y")).toEqual({ access_token: "two" });
	// The name of the file set aside contains the time, so it is found as the one that isn't
	// `tokens.enc`.
	const aside = readdirSync(folder).find((name) => name !== "tokens.enc") ?? "";
	expect(readFileSync(join(folder, aside))).toEqual(unreadable);
});

test("without a key store nothing is written", () => {
	// Only `isAvailable` matters, as writing stops before anything is encrypted.
	const noSecrets = {
		isAvailable: () => false,
		encrypt: () => new Uint8Array(),
		decrypt: () => ({ value: "", needsReencrypt: false }),
	};
	const none = createGoogleCalendarTokenStore(dataPath, noSecrets, silentLog);
	expect(none.writeTokens("a@x.y", { access_token: "one" })).toEqual({
		success: false,
		code: "NO_SECURE_STORAGE",
	});
	// Not even the folder for the keys may appear.
	expect(readdirSync(dataPath)).toEqual([]);
});
