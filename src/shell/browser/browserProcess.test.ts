import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { startBrowser } from "./browserProcess.ts";

test("no browser is started on a full disk, where it would begin a new storage", async () => {
	const profile = temporaryFolder();
	symlinkSync("/dev/full", join(profile, "room"));
	const options = { profile, environment: {}, switches: new Map(), onEvent: () => {} };
	await expect(startBrowser(["/bin/false"], options)).rejects.toMatchObject({ code: "ENOSPC" });
});
