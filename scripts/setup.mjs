// What every command needs before it can run: packages, programs, a browser, a build, a screen.
// Node built-ins only, since this runs before the packages are there.
import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import {
	existsSync,
	mkdirSync,
	readdirSync,
	renameSync,
	rmSync,
	statSync,
	utimesSync,
	writeFileSync,
} from "node:fs";
import { platform } from "node:os";
import { dirname, join } from "node:path";
import { writeNotices } from "./notices.mjs";
import { COMPILER, ensureDebianPackages, forWindow, hasScreen } from "./setup/debian.mjs";
import { ensureHelpers } from "./setup/helpers.mjs";
import { alone, read, root, run, say, stop, timed } from "./setup/tools.mjs";

export { speechEngine } from "./setup/speechEngine.mjs";
export { root, say, stop };

/** All that the application needs for its window, side by side where one thing doesn't need the other. */
export async function prepare() {
	await Promise.all([ensurePackages().then(ensureBuild), ensureWindow()]);
}

function ensureNode() {
	const [major, minor] = process.versions.node.split(".").map(Number);
	const isSupported = major === 20 ? minor >= 19 : major === 22 ? minor >= 12 : major > 22;
	if (!isSupported) {
		stop(
			`Corvalen needs Node 20.19, 22.12 or newer; this is Node ${process.versions.node}.`,
			"Install the one that https://nodejs.org/en/download offers, and start again.",
		);
	}
}

/** Packages and build are made by one command at a time. */
const lock = join(root, "dist", ".lock");

const DRIVER = "better-sqlite3";
/** Written when we have compiled the driver: any other may be a program that npm has fetched, or one for another Node. */
const driverMark = join(root, "node_modules", DRIVER, "build", ".compiled-for");

/** Whoever has installed them, and with whichever options. */
function arePackagesThere() {
	const wanted = Object.entries(JSON.parse(read(join(root, "package-lock.json"))).packages);
	const installed = JSON.parse(read(join(root, "node_modules", ".package-lock.json")) || "{}").packages ?? {};
	const isThere = ([name, { integrity, optional }]) =>
		!name || optional || installed[name]?.integrity === integrity;
	return wanted.every(isThere) && read(driverMark) === process.versions.modules;
}

/** Enough for whatever only reads the code. */
export async function ensurePackages() {
	ensureNode();
	await alone(lock, arePackagesThere, installNodePackages);
}

function installNodePackages() {
	// What was installed together with Node needn't be downloaded to compile against it.
	const nodeFolder = dirname(dirname(process.execPath));
	const hasHeaders = existsSync(join(nodeFolder, "include", "node", "node.h"));
	// Seen from where the driver is compiled, since paths with blanks can't be named there.
	const CXXFLAGS = `${process.env.CXXFLAGS ?? ""} -include ../../../scripts/setup/objectWrap.h`;
	const env = {
		...process.env,
		CXXFLAGS,
		npm_config_build_from_source: DRIVER, // it would download a program that nobody has checked
		...(hasHeaders && { npm_config_nodedir: nodeFolder }),
	};
	const npm = (...args) =>
		run("npm", [...args, "--no-audit", "--no-fund", "--loglevel=error"], { env }).catch((error) =>
			stop(`The packages could not be installed:\n${error.message}`, "npm ci"),
		);
	return timed("Installed the packages of package-lock.json", async () => {
		const compiler = ensureDebianPackages(COMPILER, "The database driver is compiled here.");
		say("Installing what Corvalen needs: this once it takes some minutes.");
		// NODE_ENV=production would leave out what the build needs.
		await Promise.all([compiler, npm("ci", "--ignore-scripts", "--include=dev")]);
		await npm("rebuild", DRIVER);
		writeFileSync(driverMark, process.versions.modules);
	});
}

async function ensureWindow() {
	const browser = process.env.CORVALEN_BROWSER;
	if (browser && !existsSync(browser)) {
		stop(
			`CORVALEN_BROWSER names ${browser}, which is not there.`,
			"Set it to a Chromium browser's program, or unset it.",
		);
	}
	if (platform() === "linux")
		await ensureDebianPackages(forWindow(), "Corvalen draws its windows with Chromium, on a screen.");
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
	const sources = ["src", "vite.config.ts", "package-lock.json"]
		.map((name) => join(root, name))
		.filter(existsSync);
	return JSON.stringify(sources.map(newest));
}

export async function ensureBuild() {
	await alone(
		lock,
		() => read(buildMark) === buildState(),
		() => timed("Built the application", build),
	);
	ensureHelpers();
}

async function build() {
	const state = buildState();
	const next = join(root, "dist", "next-page");
	const args = ["build", "--app", "--outDir", next, "--logLevel", "error"];
	const env = { ...process.env, NODE_ENV: "production" }; // what is still to come shows in development only
	await run(process.execPath, [join(root, "node_modules/vite/bin/vite.js"), ...args], { env }).catch(
		(error) => stop(`The build failed:\n${error.message}`, "npm run build"),
	);
	replacePage(next, join(root, "dist", "page"));
	writeNotices(root);
	writeFileSync(buildMark, state);
}

/**
 * An application that is running fetches parts of its page later, so that those of an earlier build stay for a day after
 * they were replaced.
 */
export function replacePage(next, page) {
	const assets = join(page, "assets");
	mkdirSync(assets, { recursive: true });
	const list = join(page, "assets.json");
	const there = readdirSync(assets);
	const replaced = existsSync(list) ? JSON.parse(read(list)) : there;
	const now = new Date();
	for (const name of there) if (replaced.includes(name)) utimesSync(join(assets, name), now, now);
	const built = readdirSync(join(next, "assets"));
	for (const name of built) renameSync(join(next, "assets", name), join(assets, name));
	writeFileSync(list, JSON.stringify(built));
	rmSync(join(next, "assets"), { recursive: true });
	for (const name of readdirSync(next)) renameSync(join(next, name), join(page, name));
	rmSync(next, { recursive: true });
	const yesterday = Date.now() - 24 * 60 * 60 * 1000;
	for (const name of readdirSync(assets))
		if (statSync(join(assets, name)).mtimeMs < yesterday) rmSync(join(assets, name));
}

/** A virtual screen for machines that have none, as long as this program runs. */
export async function ensureScreen() {
	if (platform() !== "linux" || hasScreen()) return;
	const keyFile = join(root, "dist", `screen-${process.pid}`);
	writeScreenKey(keyFile);
	process.env.XAUTHORITY = keyFile;
	// Without "-noreset" it begins anew whenever its last visitor leaves.
	const options = ["-screen", "0", "1600x1000x24", "-noreset", "-nolisten", "tcp", "-auth", keyFile];
	// In groups of their own: Ctrl+C in the terminal is for the application, which still needs them to save.
	const screen = spawn("Xvfb", ["-displayfd", "3", ...options], {
		detached: true,
		stdio: ["ignore", "ignore", "ignore", "pipe"],
	});
	const fail = () => stop("The virtual screen did not start.", "Xvfb :99");
	screen.once("exit", fail);
	const number = await new Promise((resolve) => screen.stdio[3].once("data", resolve));
	screen.off("exit", fail);
	process.env.DISPLAY = `:${String(number).trim()}`;
	const manager = spawn("openbox", [], { detached: true, stdio: "ignore" });
	process.once("exit", () => {
		manager.kill();
		screen.kill();
		rmSync(keyFile, { force: true });
	});
	say(
		`No screen found: Corvalen runs on a virtual one, DISPLAY=${process.env.DISPLAY} XAUTHORITY=${keyFile}`,
	);
}

/** Without it every user of the computer would see the screen, and use it. The program that writes such files may be missing. */
function writeScreenKey(file) {
	const part = (bytes) => [Buffer.from([0, bytes.length]), bytes];
	const anyAddress = Buffer.from([0xff, 0xff]);
	const [none, kind] = [Buffer.alloc(0), Buffer.from("MIT-MAGIC-COOKIE-1")];
	const parts = [none, none, kind, randomBytes(16)].flatMap(part); // of address and screen, too
	rmSync(file, { force: true }); // another process may have had our number
	writeFileSync(file, Buffer.concat([anyAddress, ...parts]), { mode: 0o600 });
}
