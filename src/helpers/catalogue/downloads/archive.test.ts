/*
 * Unpacks small archives with the machine's own programs and looks at what is left on the disk.
 * Each case works in a temporary folder, with the archive and the scratch folder side by side.
 * What counts is that the scratch folder is gone after success and failure alike, and that a
 * program which can't be found is named.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type RunTool, runTool } from "#shell/processes/runTool.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { findFile, findFiles, MissingProgram, withUnpacked } from "./archive.ts";

/** build/bin/server and build/lib.so.1 */
const ZIP =
	"UEsDBBQAAAAAAAAAIVDApHZQAwAAAAMAAAAQAAAAYnVpbGQvYmluL3NlcnZlcnJ1blBLAwQUAAAAAAAAACFQzDsPqQMAAAADAAAADgAAAGJ1aWxkL2xpYi5zby4xbGliUEsBAhQDFAAAAAAAAAAhUMCkdlADAAAAAwAAABAAAAAAAAAAAAAAAIABAAAAAGJ1aWxkL2Jpbi9zZXJ2ZXJQSwECFAMUAAAAAAAAACFQzDsPqQMAAAADAAAADgAAAAAAAAAAAAAAgAExAAAAYnVpbGQvbGliLnNvLjFQSwUGAAAAAAIAAgB6AAAAYAAAAAAA";
/** ../x and ok */
const LEAVING_ZIP =
	"UEsDBBQAAAAAAAAAIVBSMfuNBAAAAAQAAAAEAAAALi4veGV2aWxQSwMEFAAAAAAAAAAhUJJUqb4EAAAABAAAAAIAAABva2ZpbmVQSwECFAMUAAAAAAAAACFQUjH7jQQAAAAEAAAABAAAAAAAAAAAAAAAgAEAAAAALi4veFBLAQIUAxQAAAAAAAAAIVCSVKm+BAAAAAQAAAACAAAAAAAAAAAAAACAASYAAABva1BLBQYAAAAAAgACAGIAAABKAAAAAAA=";

const writeZip = (content: string) => (path: string) => writeFileSync(path, content, "base64");
/**
 * The option ends in `f`, so the path after it is the archive to write. `-C` lets the entries
 * start at `build` instead of carrying the whole path of the source folder.
 */
const packTar = (option: string) => (path: string) => {
	const source = `${path}.source`;
	mkdirSync(join(source, "build", "bin"), { recursive: true });
	writeFileSync(join(source, "build", "bin", "server"), "run");
	writeFileSync(join(source, "build", "lib.so.1"), "lib");
	execFileSync("tar", [option, path, "-C", source, "build"]);
};

test.each([
	["build.zip", writeZip(ZIP)],
	["build.tar.gz", packTar("-czf")],
	["build.tar.bz2", packTar("-cjf")],
])("%s is unpacked beside its place, and moved there when it holds what it should", async (name, pack) => {
	const folder = temporaryFolder();
	const archive = join(folder, name);
	const [scratch, place] = [join(folder, "temp-extract-1"), join(folder, "model")];
	pack(archive);
	// An installer that throws stands for an archive without the wanted file: its error comes
	// through unchanged, and the scratch folder goes all the same.
	const missing = withUnpacked(archive, scratch, async (unpacked) => {
		if (!(await findFile(unpacked, "tokens.txt"))) throw new Error("tokens.txt is missing");
	});
	await expect(missing).rejects.toThrow("tokens.txt is missing");
	expect([existsSync(scratch), existsSync(place)]).toEqual([false, false]);

	await withUnpacked(archive, scratch, async (unpacked) => {
		expect(await findFiles(unpacked, /\.so(\.\d+)*$/)).toEqual([join(unpacked, "build", "lib.so.1")]);
		// Moved while the callback runs, as the scratch folder is deleted once it ends. `build`
		// itself becomes `place`, so the server then lies in `place/bin`.
		renameSync(join(unpacked, "build"), place);
	});
	expect(readFileSync(join(place, "bin", "server"), "utf8")).toBe("run");
	expect(existsSync(scratch)).toBe(false);
});

test.each([
	["build.zip", "unzip"],
	["build.tar.bz2", "bzip2"],
])("%s without %s names what is missing", async (name, program) => {
	const folder = temporaryFolder();
	const archive = join(folder, name);
	if (name.endsWith(".zip")) writeZip(ZIP)(archive);
	else packTar("-cjf")(archive);
	// Looked up while the normal PATH holds. Below, PATH is a folder without programs, so `unzip`
	// can't start at all, whereas `tar` starts by its full path and then fails to find `bzip2`.
	const tar = execFileSync("which", ["tar"], { encoding: "utf8" }).trim();
	const run: RunTool = (tool, args, options) =>
		runTool(tool === "tar" ? tar : tool, args, { ...options, env: { PATH: folder } });
	const installing = withUnpacked(archive, join(folder, "temp-extract-1"), async () => {}, { run });
	const message = expect.stringContaining(`It can only be unpacked with ${program}. This installs it: `);
	await expect(installing).rejects.toMatchObject({ constructor: MissingProgram, message });
});

test("an archive that reaches out of its folder is refused", async () => {
	const folder = join(temporaryFolder(), "downloads");
	mkdirSync(folder);
	writeZip(LEAVING_ZIP)(join(folder, "build.zip"));
	const installing = withUnpacked(join(folder, "build.zip"), join(folder, "temp-extract-1"), async () => {});
	await expect(installing).rejects.toThrow("Zip extraction failed: ");
	// From the scratch folder, `../x` would land in `downloads`, so the listing of that folder
	// would show it.
	expect([readdirSync(folder), readdirSync(join(folder, ".."))]).toEqual([["build.zip"], ["downloads"]]);
});
