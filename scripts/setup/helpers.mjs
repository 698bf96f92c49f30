// What lies beside the application: small C programs that make keys and pasting better on Linux, and the model that
// tells a voice from silence.
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdirSync, readdirSync, readFileSync, renameSync, statSync } from "node:fs";
import { arch, platform } from "node:os";
import { dirname, join } from "node:path";
import { findProgram, root } from "./tools.mjs";

const VOICE_DETECTION = "whisper-vad/ggml-silero-v5.1.2.bin";
const resources = join(root, "resources");
/** A power failure leaves files empty that were just written. */
function timeOf(file) {
	const { size, mtimeMs } = statSync(file, { throwIfNoEntry: false }) ?? {};
	return size ? mtimeMs : 0;
}

const model = { source: join(resources, VOICE_DETECTION), target: join(resources, "bin", VOICE_DETECTION) };
function programs() {
	if (platform() !== "linux") return [];
	const folder = join(resources, "native");
	const names = readdirSync(folder);
	const newest = Math.max(...names.map((name) => timeOf(join(folder, name))));
	return names
		.filter((name) => name.endsWith(".c"))
		.map((name) => ({
			source: join(folder, name),
			target: join(resources, "bin", `${name.slice(0, -2)}-${arch()}`),
			newest, // they share a header
		}));
}
const isCurrent = ({ source, target, newest = timeOf(source) }) => timeOf(target) > newest;
export const areHelpersThere = () => [model, ...programs()].every(isCurrent);

/** Makes what is missing or older than its sources. `report` hears of programs that can't be compiled yet. */
export function ensureHelpers(report = () => {}) {
	make(model, (target) => copyFileSync(model.source, target));
	const compiler = findProgram("gcc", "cc", "clang");
	for (const program of compiler ? programs() : []) {
		try {
			make(program, (target) => compile(compiler, program.source, target));
		} catch ({ stderr }) {
			report(`${program.source} was not compiled (${stderr?.split("\n")[0]}); Corvalen runs without it.`);
		}
	}
}

function make(helper, write) {
	if (isCurrent(helper)) return;
	mkdirSync(dirname(helper.target), { recursive: true });
	const next = `${helper.target}.${process.pid}`;
	write(next);
	renameSync(next, helper.target);
}

function compile(compiler, source, target) {
	// The first line names the libraries: "// libs: -lX11 -lXtst"
	const libraries = /^\/\/ libs: (.*)$/m.exec(readFileSync(source, "utf8"))?.[1]?.split(/\s+/) ?? [];
	const options = { encoding: "utf8", stdio: ["ignore", "ignore", "pipe"] };
	execFileSync(compiler, ["-O2", "-Wall", "-o", target, source, ...libraries], options);
}
