// What every command needs before it can run: packages, programs, a browser, a build, a screen.
// Node built-ins only, since this runs before the packages are there.
import { spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
	accessSync,
	constants,
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	rmSync,
	statSync,
	writeFileSync,
} from "node:fs";
import { arch, platform } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { writeNotices } from "./notices.mjs";

export const root = fileURLToPath(new URL("..", import.meta.url));
export const say = (line) => process.stdout.write(`${line}\n`);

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

export function ensureNode() {
	const [major, minor] = process.versions.node.split(".").map(Number);
	if (major !== 20 || minor < 19) {
		stop(
			`Corvalen runs on Node 20; this is Node ${process.versions.node}.`,
			"Install Node 20 and start again.",
		);
	}
}

/** Commands may start side by side: the first one does the work, the others wait and find it done. */
function alone(isDone, work) {
	if (isDone()) return;
	const lock = join(root, "dist", ".lock");
	mkdirSync(join(root, "dist"), { recursive: true });
	const holder = () => {
		try {
			const pid = readFileSync(lock, "utf8");
			process.kill(Number(pid), 0);
			return pid;
		} catch {
			return null; // it has ended
		}
	};
	for (;;) {
		try {
			writeFileSync(lock, String(process.pid), { flag: "wx" });
			break;
		} catch (error) {
			if (error.code !== "EEXIST") throw error;
			if (holder() === null) rmSync(lock, { force: true });
			else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
		}
	}
	try {
		if (!isDone()) work();
	} finally {
		rmSync(lock, { force: true });
	}
}

const packageMark = join(root, "node_modules", ".corvalen-lock");
const read = (file) => (existsSync(file) ? readFileSync(file, "utf8") : "");
const packageState = () =>
	createHash("sha256")
		.update(read(join(root, "package-lock.json")))
		.update(process.versions.modules)
		.digest("hex");

/** Also when somebody has installed them without us. */
function arePackagesThere() {
	if (read(packageMark) === packageState()) return true;
	const wanted = Object.entries(JSON.parse(read(join(root, "package-lock.json"))).packages);
	const installed = JSON.parse(read(join(root, "node_modules", ".package-lock.json")) || "{}").packages ?? {};
	const isThere = ([name, { integrity, optional }]) =>
		!name || optional || installed[name]?.integrity === integrity;
	const driver = join(root, "node_modules/better-sqlite3/build/Release/better_sqlite3.node");
	if (!existsSync(driver) || !wanted.every(isThere)) return false;
	writeFileSync(packageMark, packageState());
	return true;
}

export const ensurePackages = () => alone(arePackagesThere, installPackages);

function installPackages() {
	ensureDebianPackages(
		{ python3: "python3", make: "make", "g++": "g++" },
		"The database driver may have to be compiled.",
	);
	say("Installing the packages (the first time takes up to two minutes) …");
	// What was installed together with Node needn't be downloaded to compile against it.
	const nodeFolder = dirname(dirname(process.execPath));
	const hasHeaders = existsSync(join(nodeFolder, "include", "node", "node.h"));
	const result = spawnSync("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
		cwd: root,
		env: { ...(hasHeaders && { npm_config_nodedir: nodeFolder }), ...process.env },
		stdio: ["ignore", "ignore", "pipe"],
	});
	if (result.status !== 0) stop(`The packages could not be installed:\n${result.stderr}`, "npm ci");
	writeFileSync(packageMark, packageState());
}

/** @param wanted program or file path → Debian package */
export function ensureDebianPackages(wanted, reason) {
	const isThere = (name) => (name.startsWith("/") ? existsSync(name) : findProgram(name) !== null);
	const missing = [
		...new Set(
			Object.entries(wanted)
				.filter(([name]) => !isThere(name))
				.map(([, pack]) => pack),
		),
	];
	if (missing.length === 0) return;
	const command = `apt-get install -y --no-install-recommends ${missing.join(" ")}`;
	if (!findProgram("apt-get") || process.getuid?.() !== 0) {
		stop(
			`${reason} Missing: ${missing.join(", ")}.`,
			findProgram("apt-get") ? `sudo ${command}` : "Install them with your system's package manager.",
		);
	}
	say(`${reason} Installing ${missing.join(", ")} …`);
	const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
	for (const line of ["apt-get update -qq", command]) {
		const result = spawnSync("sh", ["-c", line], { env, stdio: ["ignore", "ignore", "pipe"] });
		if (result.status !== 0) stop(`'${line}' failed:\n${result.stderr}`, command);
	}
}

const BROWSERS = [
	"chromium",
	"chromium-browser",
	"google-chrome-stable",
	"google-chrome",
	"microsoft-edge-stable",
	"brave-browser",
];

export function ensureBrowser() {
	if (process.env.CORVALEN_BROWSER) {
		if (!existsSync(process.env.CORVALEN_BROWSER)) {
			stop(
				`CORVALEN_BROWSER names ${process.env.CORVALEN_BROWSER}, which is not there.`,
				"Set it to a Chromium browser's program, or unset it.",
			);
		}
		return;
	}
	if (platform() !== "linux" || findProgram(...BROWSERS)) return;
	ensureDebianPackages({ chromium: "chromium" }, "Corvalen draws its windows with Chromium.");
}

function newest(path) {
	const stat = statSync(path);
	if (!stat.isDirectory()) return [stat.mtimeMs, 1];
	return readdirSync(path, { withFileTypes: true }).reduce(
		([time, count], entry) => {
			const [innerTime, innerCount] = newest(join(path, entry.name));
			return [Math.max(time, innerTime), count + innerCount];
		},
		[stat.mtimeMs, 1],
	);
}

const buildMark = join(root, "dist", ".built-from");
function buildState() {
	const sources = ["src", "resources/native", "vite.config.ts", "package-lock.json"]
		.map((name) => join(root, name))
		.filter(existsSync);
	return JSON.stringify(sources.map(newest));
}

export const ensureBuild = () => alone(() => read(buildMark) === buildState(), build);

function build() {
	const state = buildState();
	const next = join(root, "dist", "next-page");
	say("Building …");
	const result = spawnSync(
		process.execPath,
		[join(root, "node_modules/vite/bin/vite.js"), "build", "--app", "--outDir", next, "--logLevel", "error"],
		{
			cwd: root,
			env: { ...process.env, NODE_ENV: "production" }, // what is still to come shows in development only
			stdio: ["ignore", "ignore", "pipe"],
		},
	);
	if (result.status !== 0) stop(`The build failed:\n${result.stderr}`, "npm run build");
	replacePage(next, join(root, "dist", "page"));
	buildHelpers();
	writeNotices(root);
	writeFileSync(buildMark, state);
}

/** An application that is running fetches parts of its page later, so that those of earlier builds stay for a day. */
function replacePage(next, page) {
	const assets = join(page, "assets");
	mkdirSync(assets, { recursive: true });
	for (const name of readdirSync(join(next, "assets")))
		renameSync(join(next, "assets", name), join(assets, name));
	rmSync(join(next, "assets"), { recursive: true });
	for (const name of readdirSync(next)) renameSync(join(next, name), join(page, name));
	rmSync(next, { recursive: true });
	const yesterday = Date.now() - 24 * 60 * 60 * 1000;
	for (const name of readdirSync(assets))
		if (statSync(join(assets, name)).mtimeMs < yesterday) rmSync(join(assets, name));
}

/** Small C programs that make keys and pasting better on Linux; without a compiler the application says what it lacks. */
function buildHelpers() {
	const folder = join(root, "resources", "native");
	const compiler = findProgram("gcc", "cc", "clang");
	if (platform() !== "linux" || !existsSync(folder) || !compiler) return;
	mkdirSync(join(root, "resources", "bin"), { recursive: true });
	for (const file of readdirSync(folder).filter((name) => name.endsWith(".c"))) {
		const source = join(folder, file);
		// The first line names the libraries: "// libs: -lX11 -lXtst"
		const libraries = /^\/\/ libs: (.*)$/m.exec(readFileSync(source, "utf8"))?.[1]?.split(/\s+/) ?? [];
		const target = join(root, "resources", "bin", `${file.slice(0, -2)}-${arch()}`);
		const result = spawnSync(compiler, ["-O2", "-Wall", "-o", target, source, ...libraries], {
			encoding: "utf8",
		});
		if (result.status !== 0)
			say(`${file} was not compiled (${result.stderr.split("\n")[0]}); Corvalen runs without it.`);
	}
}

/** A screen for machines that have none. Answers how to end it. */
export async function ensureScreen({ size = "1600x1000", always = false } = {}) {
	if (platform() !== "linux" || (!always && (process.env.DISPLAY || process.env.WAYLAND_DISPLAY)))
		return () => {};
	ensureDebianPackages(
		{ Xvfb: "xvfb", openbox: "openbox" },
		"There is no screen, so a virtual one is needed.",
	);
	// Without "-noreset" it begins anew whenever its last visitor leaves.
	const options = ["-screen", "0", `${size}x24`, "-noreset", "-nolisten", "tcp"];
	const screen = spawn("Xvfb", ["-displayfd", "3", ...options], {
		stdio: ["ignore", "ignore", "ignore", "pipe"],
	});
	const number = await new Promise((resolve) => {
		screen.stdio[3].once("data", (data) => resolve(String(data).trim()));
		screen.once("exit", () => stop("The virtual screen did not start.", "Xvfb :99"));
	});
	process.env.DISPLAY = `:${number}`;
	delete process.env.WAYLAND_DISPLAY;
	const manager = spawn("openbox", [], { stdio: "ignore" });
	const end = () => {
		manager.kill();
		screen.kill();
	};
	process.once("exit", end);
	return end;
}
