/*
 * Checks how the master key is made, stored, backed up and recovered, and which blobs can still be
 * read. Each call of start() builds a new instance over the same keychain and data folder, so only
 * the keychain entries and the backup file carry over. An instance keeps the storage it once
 * found, so a test that changes the keychain has to start again to see the effect.
 */
import { mkdirSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { MemoryKeychain } from "#testing/memoryKeychain.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { SecretCrypto } from "./secretCrypto.ts";

let keychain: MemoryKeychain;
let dataPath: string;
beforeEach(() => {
	keychain = new MemoryKeychain();
	dataPath = temporaryFolder();
});
/** The application started once more on the same machine. */
const start = (env = {}) => new SecretCrypto(keychain, dataPath, env);
/**
 * Where the key lies when the environment names no channel, since that counts as production.
 */
const entry = "Corvalen/secrets-master-key";
/**
 * What decrypt returns for a blob that the master key didn't open: the caller should write it
 * again.
 */
const asPlain = (value: string) => ({ value, needsReencrypt: true });

test.each([
	["Corvalen", { CORVALEN_CHANNEL: "production" }],
	["Corvalen-staging", { CORVALEN_CHANNEL: " Staging " }],
	["Corvalen-development", { CORVALEN_CHANNEL: "", VITE_CORVALEN_CHANNEL: "development" }],
])("the master key lies under %s", (service, env) => {
	start(env).encrypt("x");
	// The inner default turns an empty keychain into a failed expectation instead of an error
	// while destructuring.
	const [[name, password] = []] = keychain.entries;
	expect(name).toBe(`${service}/secrets-master-key`);
	// 32 bytes make 44 base64 characters: 43 that carry data and one "=".
	expect(password).toMatch(/^[\w+/]{43}=$/);
});

test("a secret survives a restart, and no two blobs are alike", () => {
	const first = start();
	const blobs = [first.encrypt("sk-é"), first.encrypt("sk-é")];
	expect(blobs[0]).not.toEqual(blobs[1]);
	for (const blob of blobs) {
		// 12 bytes of IV, 16 of tag and 5 of text, because "é" takes two bytes in UTF-8.
		expect(blob).toHaveLength(33);
		expect(start().decrypt(blob)).toEqual({ value: "sk-é", needsReencrypt: false });
	}
});

test("a locked keychain costs no key: the backup stands in, and the entry stays", () => {
	const blob = start().encrypt("mine");
	const real = keychain.entries.get(entry);
	keychain.isLocked = true;
	expect(start().decrypt(blob).value).toBe("mine");
	// The backup is itself under the string encryption, so without that neither way to the key is
	// left.
	keychain.hasStringEncryption = false;
	expect(start().getMode()).toBe("unavailable");
	keychain.isLocked = false;
	expect(start().decrypt(blob).value).toBe("mine");
	expect(keychain.entries.get(entry)).toBe(real);
});

test("a lost or damaged entry is replaced by the backup's key", () => {
	const blob = start().encrypt("mine");
	const real = keychain.entries.get(entry);
	// Eight base64 characters can't hold 32 bytes, so parseKey throws and the backup's key is used
	// without touching the entry. Only a missing entry, as after the clear below, is written anew.
	keychain.entries.set(entry, "c2hvcnQ=");
	expect(start().decrypt(blob).value).toBe("mine");
	keychain.entries.clear();
	expect(start().decrypt(blob).value).toBe("mine");
	expect(keychain.entries.get(entry)).toBe(real);
});

test("a backup that can't even be opened stops neither a new key nor a locked keychain", () => {
	// A folder in the place of the backup file makes reading it fail, though something exists
	// under that name.
	mkdirSync(join(dataPath, "secure-keys", "master-key-backup.enc"), { recursive: true });
	keychain.isLocked = true;
	expect(start().getMode()).toBe("safeStorage");
	keychain.isLocked = false;
	expect(start().getMode()).toBe("keychain");
});

test("a backup of another installation is set aside when a new key is made", () => {
	start().encrypt("x");
	const folder = join(dataPath, "secure-keys");
	const old = readFileSync(join(folder, "master-key-backup.enc"));
	keychain.entries.clear();
	// The backup can't be decrypted now, so a new key is made, and the old file must be renamed
	// rather than overwritten.
	keychain.decryptText = () => {
		throw new Error("another user's");
	};
	start().encrypt("x");
	const aside = readdirSync(folder).filter((name) => name !== "master-key-backup.enc");
	expect(aside.map((name) => readFileSync(join(folder, name)))).toEqual([old]);
});

test("blobs of earlier forms are read and marked to be written again", () => {
	// Locked from the start and without a backup, the first instance settles on the system's
	// string encryption.
	keychain.isLocked = true;
	const older = start();
	const blob = older.encrypt("old");
	expect(older.getMode()).toBe("safeStorage");
	expect(older.decrypt(blob)).toEqual({ value: "old", needsReencrypt: false });
	keychain.isLocked = false;
	// The new master key doesn't fit this blob, so the string encryption reads it as the second
	// choice.
	expect(start().decrypt(blob)).toEqual(asPlain("old"));
	expect(start().decrypt(Buffer.from("sk-plain\n"))).toEqual(asPlain("sk-plain\n"));
});

// Each row breaks one rule for plain text: 0x07 is no tab or line break, "é" lies above 0x7e, 8193
// is one byte over the limit, and an empty blob holds nothing.
test.each([
	["a control character", Buffer.from([0x41, 0x07])],
	["bytes beyond ASCII", Buffer.from("é")],
	["too much text", Buffer.alloc(8193, "a")],
	["nothing", Buffer.alloc(0)],
])("%s is no secret in the clear", (_case, blob) => {
	expect(() => start().decrypt(blob)).toThrow("decryption failed: no backend available");
});

test("one changed byte makes a blob unreadable", () => {
	const crypto = start();
	const blob = Uint8Array.from(crypto.encrypt("mine"));
	// The ciphertext starts at index 28, so this is the third of its four bytes, and the tag no
	// longer matches.
	blob[30] = blob[30]! ^ 1;
	expect(() => crypto.decrypt(blob)).toThrow("decryption failed");
});
