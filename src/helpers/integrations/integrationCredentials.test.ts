/*
 * Checks the credential store with real files in a temporary folder and a keychain in memory that
 * can be locked or made unable to decrypt. `open` builds a store and collects what it logs; given
 * the folder and keychain of an earlier one, it acts like a restart of the application.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { MemoryKeychain } from "#testing/memoryKeychain.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { IntegrationCredentials } from "./integrationCredentials.ts";

function open({ dataPath = temporaryFolder(), keychain = new MemoryKeychain() } = {}) {
	const secrets = new SecretCrypto(keychain, dataPath, {}, silentLog);
	const errors: string[] = [];
	const log = {
		error: (message: string, about?: unknown) => void errors.push(message + JSON.stringify(about)),
	};
	const folder = join(dataPath, "secure-keys", "integrations");
	return { store: new IntegrationCredentials(dataPath, secrets, log), dataPath, keychain, errors, folder };
}
const done = { success: true };

test("a credential is only readable with the user's keychain, and gone once it is removed", async () => {
	const { store, dataPath, folder, keychain } = open();
	expect([store.listConnectedSlugs(), store.get("slack"), await store.remove("slack")]).toEqual([
		[],
		null,
		done,
	]);
	const token = "xoxp-secret";
	// Both calls are made before either is awaited, and the later one has to win.
	const both = await Promise.all([store.set("slack", { token: "old" }), store.set("slack", { token })]);
	expect(both).toEqual([done, done]);
	const file = join(folder, "slack.enc");
	// The mask leaves out the bits for the file type, so only the permissions are compared.
	expect([statSync(folder).mode & 0o777, statSync(file).mode & 0o777]).toEqual([0o700, 0o600]);
	expect(readFileSync(file).includes(token)).toBe(false);
	// A leftover with another ending must not appear as a connected integration.
	writeFileSync(join(folder, "x.enc.tmp"), "left behind");
	expect(open({ dataPath, keychain }).store.get("slack")).toEqual({ token });
	expect(store.listConnectedSlugs()).toEqual(["slack"]);

	const other = open({
		dataPath,
		keychain: Object.assign(new MemoryKeychain(), { hasStringEncryption: false }),
	});
	// This keychain can't open the file. The integration is still listed, since listing goes by
	// file names alone.
	expect([other.store.get("slack"), other.store.listConnectedSlugs()]).toEqual([null, ["slack"]]);
	expect(other.errors.join()).toMatch(/user must reconnect.*"slug":"slack"/);
	expect(await store.remove("slack")).toEqual(done);
	expect(readdirSync(folder)).toEqual(["x.enc.tmp"]);
});

// The first name would lead out of the folder. The last has 33 characters, one more than the
// longest that is accepted below.
test.each(["../x", "Slack", "", "-a", "a".repeat(33)])("no file is named %j", async (slug) => {
	const { store, errors } = open();
	const refused = { success: false, code: "INVALID_SLUG" };
	expect([await store.set(slug, {}), await store.remove(slug), store.get(slug)]).toEqual([
		refused,
		refused,
		null,
	]);
	expect(errors.join()).toContain("Rejected integration slug");
	expect(await store.set("a".repeat(32), {})).toEqual(done);
});

test("without secure storage nothing is written", async () => {
	const keychain = new MemoryKeychain();
	keychain.isLocked = true;
	keychain.hasStringEncryption = false;
	const { store, folder } = open({ keychain });
	// The slug is wrong as well, but storage is checked first. Credentials that aren't an object
	// are refused before both, as the last line shows.
	expect(await store.set("../x", {})).toEqual({ success: false, code: "NO_SECURE_STORAGE" });
	expect(() => statSync(folder)).toThrow("ENOENT");
	expect(await store.set("slack", null as never)).toEqual({ success: false, code: "INVALID_CREDENTIALS" });
});
