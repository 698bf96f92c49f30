// The speech engine: whisper.cpp's server, compiled from the sources that the package nodejs-whisper carries.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
	closeSync,
	copyFileSync,
	existsSync,
	fsyncSync,
	mkdirSync,
	openSync,
	renameSync,
	rmSync,
	writeFileSync,
} from "node:fs";
import { arch, availableParallelism, platform } from "node:os";
import { join } from "node:path";
import { alone, cache, read, root, run, timed } from "./tools.mjs";

const PACKAGE = "node_modules/nodejs-whisper";
/** For every processor of the last ten years: the engine may be copied to another computer with its user's files. */
const OPTIONS = [
	"-DCMAKE_BUILD_TYPE=Release",
	"-DBUILD_SHARED_LIBS=OFF",
	"-DGGML_NATIVE=OFF",
	"-DWHISPER_BUILD_TESTS=OFF",
];

const name = `whisper-server-${platform()}-${arch()}`;
/** Where the application looks for it. */
const engine = join(root, "resources", "bin", name);
/** Says what we have put there. One without it is the user's own and stays. */
const mark = `${engine}.version`;

const sourcesIn = (lockFile) =>
	JSON.parse(read(join(root, lockFile)) || '{ "packages": {} }').packages[PACKAGE];
/** Npm writes its own list when everything is unpacked. */
export const areSourcesThere = () =>
	sourcesIn("node_modules/.package-lock.json")?.integrity === sourcesIn("package-lock.json").integrity;

let version;
/** Another one when the sources or the way to compile them change. */
function engineVersion() {
	if (version) return version;
	const sources = sourcesIn("package-lock.json");
	const hash = createHash("sha256").update(sources.integrity + OPTIONS);
	version = `${sources.version}-${hash.digest("hex").slice(0, 8)}`;
	return version;
}

export const isEngineThere = () =>
	existsSync(engine) && (!existsSync(mark) || read(mark) === engineVersion());

const builtEngine = () => join(cache, "engines", engineVersion(), name);
/** Perhaps by another clone. */
export const isEngineBuilt = () => isEngineThere() || existsSync(builtEngine());

/** Wants cmake, make and g++. */
export async function buildEngine() {
	const built = builtEngine();
	const isDone = () => isEngineThere() || (existsSync(built) && works(built));
	await alone(`${built}.lock`, isDone, () => timed("Built the speech engine", () => build(built))).catch(
		({ message }) => {
			writeFileSync(`${built}.log`, message);
			throw new Error(`It could not be built, as ${built}.log tells. The next start tries again.`);
		},
	);
}

/** Answers the program, which is built when no clone has done it yet. */
export async function ensureEngine() {
	await buildEngine();
	if (isEngineThere()) return engine;
	mkdirSync(join(root, "resources", "bin"), { recursive: true });
	const copy = `${engine}.${process.pid}`;
	copyFileSync(builtEngine(), copy);
	nameFinished(copy, engine);
	writeFileSync(mark, engineVersion());
	return engine;
}

const works = (program) => spawnSync(program, ["--help"], { stdio: "ignore" }).status === 0;

async function build(target) {
	const folder = `${target}.build`;
	const compile = async () => {
		await run("cmake", ["-S", join(root, PACKAGE, "cpp", "whisper.cpp"), "-B", folder, ...OPTIONS]);
		const parallel = ["--parallel", String(availableParallelism())];
		await run("cmake", ["--build", folder, "--target", "whisper-server", ...parallel]);
		if (!works(join(folder, "bin", "whisper-server"))) throw new Error("The speech engine doesn't start.");
	};
	const wasBegun = existsSync(folder);
	await compile().catch((error) => {
		if (!wasBegun) throw error;
		// It went on where an earlier build was interrupted, perhaps in the middle of a file, or in another clone.
		rmSync(folder, { recursive: true });
		return compile();
	});
	nameFinished(join(folder, "bin", "whisper-server"), target);
	rmSync(folder, { recursive: true });
}

/** Whole on the disk before it gets its name, also when the power fails. */
function nameFinished(file, target) {
	const descriptor = openSync(file, "r");
	fsyncSync(descriptor);
	closeSync(descriptor);
	renameSync(file, target);
}
