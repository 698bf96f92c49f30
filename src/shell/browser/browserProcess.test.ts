/*
 * Checks how `startBrowser` treats the profile folder before it runs a program. `/bin/false`
 * stands in for the browser: it fails at once, and not in the way that would cause another try.
 */
import { mkdirSync, readdirSync, symlinkSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { startBrowser } from "./browserProcess.ts";

test("no browser is started on a full disk, where it would begin a new storage", async () => {
	const profile = temporaryFolder();
	mkdirSync(join(profile, "trial"));
	// `claimProfile` writes files named 0 to 63 here. The one named 20 goes to a device that is
	// always full.
	symlinkSync("/dev/full", join(profile, "trial", "20"));
	const options = { profile, environment: {}, switches: new Map(), onEvent: () => {} };
	await expect(startBrowser(["/bin/false"], options)).rejects.toMatchObject({ code: "ENOSPC" });
});

// The lock names computer and process: without "-4711", "old-laptop" is compared with this
// computer's name.
test.each([
	["of another computer goes", "old-laptop-4711", []],
	["of this one stays", `${hostname()}-4711`, ["SingletonLock"]],
])("a lock %s", async (_case, owner, left) => {
	const profile = temporaryFolder();
	symlinkSync(owner, join(profile, "SingletonLock"));
	const options = { profile, environment: {}, switches: new Map(), onEvent: () => {} };
	await expect(startBrowser(["/bin/false"], options)).rejects.toThrow("could not be started");
	expect(readdirSync(profile)).toEqual(left);
});
