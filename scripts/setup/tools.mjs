// What the set-up is written with. Node built-ins only, since it runs before the packages are there.
import { spawn } from "node:child_process";
import {
	accessSync,
	constants,
	existsSync,
	mkdirSync,
	readFileSync,
	rmSync,
	statSync,
	utimes,
	writeFileSync,
} from "node:fs";
import { homedir } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("../..", import.meta.url));
/** Shared by all clones of this user, and by the application, which keeps its models here. */
export const cache = join(homedir(), ".cache", "orvasi");

export const say = (line) => process.stdout.write(`${line}\n`);
export const read = (file) => (existsSync(file) ? readFileSync(file, "utf8") : "");

/** Ends the command with what is missing and how to get it. */
export function stop(problem, cure) {
	process.stderr.write(`\n${problem}\n${cure ? `  ${cure}\n` : ""}`);
	process.exit(1);
}

export function findProgram(...names) {
	for (const name of names) {
		for (const folder of (process.env.PATH ?? "").split(delimiter)) {
			const file = join(folder, name);
			try {
				accessSync(file, constants.X_OK);
				if (statSync(file).isFile()) return file;
			} catch {} // not here: the next folder
		}
	}
	return null;
}

/** Rejects with what the program has said when it fails. */
export function run(program, args, options) {
	return new Promise((resolve, reject) => {
		const child = spawn(program, args, { cwd: root, ...options, stdio: ["ignore", "pipe", "pipe"] });
		let output = "";
		for (const stream of [child.stdout, child.stderr])
			stream.on("data", (text) => (output = (output + text).slice(-10_000)));
		child.once("error", reject);
		child.once("close", (code) => {
			if (code === 0) resolve();
			else reject(new Error(`${[program, ...args].join(" ")}\n${output.trim()}`));
		});
	});
}

/** One line for each thing that was made, once it is. */
export async function timed(title, work) {
	const startedAt = performance.now();
	await work();
	const seconds = (performance.now() - startedAt) / 1000;
	say(`${title} (${seconds.toFixed(seconds < 10 ? 1 : 0)} s)`);
}

const BEAT_MS = 2000;
const LOST_MS = 15_000;

/** Commands may run side by side: the first one does the work, the others wait and find it done. */
export async function alone(lock, isDone, work) {
	if (isDone()) return;
	mkdirSync(dirname(lock), { recursive: true });
	while (!take(lock)) {
		await pause(200);
		if (isDone()) return;
	}
	const free = () => rmSync(lock, { force: true });
	process.once("exit", free);
	// Somebody may have cleared the folder meanwhile.
	const beat = setInterval(() => utimes(lock, new Date(), new Date(), () => {}), BEAT_MS);
	try {
		if (!isDone()) await work();
	} finally {
		clearInterval(beat);
		process.off("exit", free);
		free();
	}
}

function take(lock) {
	try {
		writeFileSync(lock, String(process.pid), { flag: "wx" });
		return true;
	} catch (error) {
		if (error.code !== "EEXIST") throw error;
		if (isAbandoned(lock)) rmSync(lock, { force: true });
		return false;
	}
}

/** Its holder has ended. After a crash of the computer its number may be somebody else's, but nobody keeps the time. */
function isAbandoned(lock) {
	try {
		if (Date.now() - statSync(lock).mtimeMs > LOST_MS) return true;
		process.kill(Number(readFileSync(lock, "utf8")), 0);
		return false;
	} catch (error) {
		return error.code === "ESRCH";
	}
}
