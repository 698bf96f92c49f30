/*
 * Installs, checks and removes the command-line program against two local servers, one for the
 * release data and one for the archive. The same installer is used throughout: first it must
 * refuse an archive without a checksum, then accept it once the release names one.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startFileServer } from "#testing/fileServer.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { LlamaCliInstaller } from "./llamaCliInstaller.ts";

test("the command-line program is installed when the release vouches for it, and removed", async () => {
	const name = "llama-x64-linux.tar.gz";
	const source = temporaryFolder();
	// A small script is enough as the program. It writes its version to stderr, so check() has to
	// read that stream too.
	writeFileSync(join(source, "llama-cli"), "#!/bin/sh\necho version: 12 >&2\n");
	execFileSync("tar", ["-czf", join(source, name), "-C", source, "llama-cli"]);
	const body = readFileSync(join(source, name));
	const files = await startFileServer({ body });
	// Read anew for each request. While it is undefined, JSON.stringify leaves the field out, and
	// the release has no checksum.
	let digest: string | undefined;
	/** As GitHub answers for llama.cpp: the latest release names a build, which has the programs. */
	const releases = await startFileServer((response) => {
		const { url } = response.req;
		const asset = { name, size: body.length, browser_download_url: files.address, digest };
		const pointer = { name: "nightly-tag.txt", browser_download_url: `${releases.address}/pointer` };
		// The latest release lists just the pointer file. Its text, b12774 and a line break, leads
		// to the tag whose release has the archive.
		if (url === "/pointer") response.end("b12774\n");
		else response.end(JSON.stringify({ assets: [url === "/tags/b12774" ? asset : pointer] }));
	});
	onTestFinished(() => {
		files.close();
		releases.close();
	});
	const dataPath = temporaryFolder();
	const installer = new LlamaCliInstaller(dataPath, `${releases.address}/latest`);
	const install = (platform: NodeJS.Platform = "linux") => installer.install({ platform, arch: "x64" });
	expect(await install()).toMatchObject({ success: false, error: expect.stringContaining("no checksum") });
	// The hash of the very bytes that the file server sends, in the form "sha256:" and hex digits.
	digest = `sha256:${createHash("sha256").update(body).digest("hex")}`;
	expect(await install()).toEqual({ success: true });
	expect(await installer.check()).toEqual({ isInstalled: true, version: "12" });
	expect(await installer.uninstall()).toEqual({ success: true });
	// The whole folder has to go, not just the program in it.
	expect(existsSync(join(dataPath, "llama-cpp"))).toBe(false);
	expect(await install("aix")).toEqual({ success: false, error: "Unsupported platform: aix" });
});
