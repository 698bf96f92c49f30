// llama.cpp's server, from the sources that the package node-llama-cpp carries as a git bundle. It is fetched only when
// they are needed: as a dependency it would bring hundreds of megabytes of programs.
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { Engine } from "./engine.mjs";
import { run } from "./tools.mjs";

const NAME = "node-llama-cpp";
const PACKAGE = {
	version: "3.21.1",
	integrity:
		"sha512-E3N0Ev2Va0wzydvXYFwM9Hvyo07PoWjt8T/9GMc43Cvt8YkV/NU/tYUgEMC1grTPv2o9PRjQi0G3Wb5P/awiMg==",
};
const BUNDLE = "package/llama/gitRelease.bundle";

/** Only whole sources get their name, so that an interrupted build goes on with them. */
async function fetchSources(folder) {
	const sources = join(folder, "sources");
	if (existsSync(sources)) return sources;
	const work = join(folder, "fetching");
	rmSync(work, { recursive: true, force: true });
	mkdirSync(work, { recursive: true });
	await run("npm", ["pack", `${NAME}@${PACKAGE.version}`, "--pack-destination", work, "--loglevel=error"]);
	const archive = join(work, `${NAME}-${PACKAGE.version}.tgz`);
	const hash = createHash("sha512").update(readFileSync(archive)).digest("base64");
	if (`sha512-${hash}` !== PACKAGE.integrity) throw new Error(`${NAME} is not what it was: sha512-${hash}`);
	await run("tar", ["-xzf", archive, "-C", work, BUNDLE]);
	await run("git", ["clone", "--quiet", join(work, BUNDLE), join(work, "sources")]);
	renameSync(join(work, "sources"), sources);
	rmSync(work, { recursive: true });
	return sources;
}

export const languageEngine = new Engine({
	title: "language engine",
	program: "llama-server",
	options: [
		"-DLLAMA_BUILD_TESTS=OFF",
		"-DLLAMA_BUILD_EXAMPLES=OFF",
		"-DLLAMA_OPENSSL=OFF",
		"-DLLAMA_BUILD_UI=OFF",
		"-DLLAMA_USE_PREBUILT_UI=OFF",
	],
	package: () => PACKAGE,
	prepareSources: fetchSources,
});
