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
	statSync,
	writeFileSync,
} from "node:fs";
import { arch, platform } from "node:os";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";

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

export function ensurePackages() {
	const lock = createHash("sha256")
		.update(readFileSync(join(root, "package-lock.json")))
		.update(process.versions.modules)
		.digest("hex");
	const mark = join(root, "node_modules", ".corvalen-lock");
	if (existsSync(mark) && readFileSync(mark, "utf8") === lock) return;
	ensureDebianPackages(
		{ python3: "python3", make: "make", "g++": "g++" },
		"The database driver may have to be compiled.",
	);
	say("Installing the packages (the first time takes up to two minutes) …");
	const result = spawnSync("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
		cwd: root,
		stdio: ["ignore", "ignore", "pipe"],
	});
	if (result.status !== 0) stop(`The packages could not be installed:\n${result.stderr}`, "npm ci");
	writeFileSync(mark, lock);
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

export function ensureBuild() {
	const sources = ["src", "resources/native", "vite.config.ts", "package-lock.json"]
		.map((name) => join(root, name))
		.filter(existsSync);
	const stamp = JSON.stringify(sources.map(newest));
	const mark = join(root, "dist", ".built-from");
	if (existsSync(mark) && readFileSync(mark, "utf8") === stamp) return;
	say("Building …");
	const result = spawnSync(
		process.execPath,
		[join(root, "node_modules/vite/bin/vite.js"), "build", "--app", "--logLevel", "error"],
		{
			cwd: root,
			stdio: ["ignore", "ignore", "pipe"],
		},
	);
	if (result.status !== 0) stop(`The build failed:\n${result.stderr}`, "npm run build");
	buildHelpers();
	writeFileSync(mark, stamp);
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
	const screen = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", `${size}x24`, "-nolisten", "tcp"], {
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
