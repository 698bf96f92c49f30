/*
 * Follows a token through memory, the encrypted file and a restart, with a real SecretCrypto over
 * a keychain in memory. Each start() stands for a new run: it shares the folder and the keychain
 * with the one before, but not the token held in memory. What a second start() returns therefore
 * shows what is really on the disk.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { MemoryKeychain } from "#testing/memoryKeychain.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { SecretCrypto } from "./secretCrypto.ts";
import { TokenStore } from "./tokenStore.ts";

let keychain: MemoryKeychain;
let dataPath: string;
const file = () => join(dataPath, "auth-token.bin");
const log = { error: vi.fn<(message: string, meta?: unknown) => void>() };
const start = () => new TokenStore(dataPath, new SecretCrypto(keychain, dataPath, {}), log);
/**
 * Only the middle part carries data, as in a JWT; the header and signature are fillers.
 */
const tokenOf = (claims: object) => `h.${Buffer.from(JSON.stringify(claims)).toString("base64url")}.s`;

beforeEach(() => {
	// The mock is shared by the whole file, so calls from one test would count in the next.
	log.error.mockClear();
	keychain = new MemoryKeychain();
	dataPath = temporaryFolder();
});

test("a token survives a restart encrypted, and is gone after signing out", () => {
	const token = tokenOf({ userId: "ü1" });
	expect(start().get()).toBeNull();
	start().set(token);
	expect(readFileSync(file(), "latin1")).not.toContain(token);
	const next = start();
	// The token has no end among its claims, so it names a user but doesn't count as signed in.
	expect([next.get(), next.getUserId(), next.isSignedIn()]).toEqual([token, "ü1", false]);
	next.clear();
	expect([next.get(), existsSync(file()), start().get()]).toEqual([null, false, null]);
});

test("without encryption the token stays in memory and an older one leaves the disk", () => {
	start().set("first account");
	Object.assign(keychain, { isLocked: true, hasStringEncryption: false });
	const store = start();
	expect(store.get()).toBeNull(); // encrypted bytes are no token
	keychain.isLocked = false;
	// The same store succeeds now, because a read that failed for want of encryption isn't
	// remembered as "no token".
	expect(store.get()).toBe("first account");
	keychain.isLocked = true;
	const next = start();
	next.set("second account");
	expect([next.get(), existsSync(file()), start().get()]).toEqual(["second account", false, null]);
});

test("a token from an earlier form of storage is encrypted when it is read", () => {
	// Printable ASCII passes as a plain secret, and the first get() writes it back encrypted.
	writeFileSync(file(), "plain.token");
	expect(start().get()).toBe("plain.token");
	expect(readFileSync(file(), "latin1")).not.toContain("plain");
	expect(start().get()).toBe("plain.token");
});

test("a token that can't be written still replaces the older one", () => {
	const store = start();
	store.set("first account");
	// replaceFile deletes its part file without the recursive option, which fails on a folder. The
	// older token's file is then removed, so the next start finds none.
	mkdirSync(`${file()}.tmp`); // in the way of every write
	store.set("second account");
	expect(log.error).toHaveBeenCalledOnce();
	expect([store.get(), start().get()]).toEqual(["second account", null]);
});

// The end is given in seconds, while Date.now() counts milliseconds. A minute either way leaves
// room for a slow run.
test.each([
	["a minute ahead", { exp: Date.now() / 1000 + 60 }, true],
	["as text", { exp: String(Date.now() / 1000 + 60) }, true],
	["a minute ago", { exp: Date.now() / 1000 - 60 }, false],
	["never", { exp: 0 }, false],
	["missing", {}, false],
])("signed in while the token lives: end %s", (_case, claims, expected) => {
	const store = start();
	store.set(tokenOf(claims));
	expect(store.isSignedIn()).toBe(expected);
});
