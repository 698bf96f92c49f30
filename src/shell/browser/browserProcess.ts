import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import {
	existsSync,
	lstatSync,
	mkdirSync,
	mkdtempSync,
	readlinkSync,
	rmdirSync,
	rmSync,
	writeFileSync,
} from "node:fs";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { PipeClient, type ProtocolListener } from "./pipeClient.ts";

/** The oldest browser whose pages turn bytes into text by themselves. */
const OLDEST_VERSION = 140;
/** As long as it lives, it may be the computer that is slow, as after a login. */
const START_LIMIT_MS = 180_000;
/** A browser whose main process was killed needs up to two seconds to give its profile back, on a busy computer more. */
const PROFILE_TRIES = 60;
const PROFILE_PAUSE_MS = 300;
const END_LIMIT_MS = 3000;
/** More than it writes before it has opened the storage of our pages. */
const ROOM = { files: 64, bytes: 4 * 1024 * 1024 };

const FLAGS = [
	"--no-first-run",
	"--no-default-browser-check",
	// It would tell its maker of each start and each form. Our pages reach others through the main process alone.
	"--no-proxy-server",
	"--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1",
	"--disable-background-networking",
	"--disable-component-update",
	"--disable-sync",
	"--disable-quic",
	"--disable-default-apps",
	"--disable-search-engine-choice-screen",
	"--hide-crash-restore-bubble",
	"--password-store=basic",
	"--use-mock-keychain",
	// Else a crash takes back what was chosen up to a minute before, and words go to somebody who was left.
	"--enable-aggressive-domstorage-flushing",
	// Hidden windows record, transcribe and keep time like visible ones.
	"--disable-background-timer-throttling",
	"--disable-renderer-backgrounding",
	"--disable-backgrounding-occluded-windows",
	// Cues must sound in an overlay that nobody has clicked.
	"--autoplay-policy=no-user-gesture-required",
	"--auto-select-desktop-capture-source=Entire screen",
	"--enable-speech-dispatcher", // without it a page on Linux has no voices
	// Our pages may use the microphone anyway. Else a screen reader tells at each dictation of an address bar that isn't there.
	...(process.platform === "linux" ? ["--use-fake-ui-for-media-stream"] : []),
	"--remote-debugging-pipe",
	"--enable-unsafe-extension-debugging",
	"--no-startup-window",
];
const DISABLED_FEATURES = ["Translate", "MediaRouter", "OptimizationHints"];

export interface BrowserOptions {
	profile: string;
	environment: NodeJS.ProcessEnv;
	switches: ReadonlyMap<string, string | undefined>;
	onEvent: ProtocolListener;
}
export interface RunningBrowser {
	pid: number;
	pipe: PipeClient;
	/** Ends it in order, or by force when it doesn't answer. */
	end(): Promise<void>;
	endNow(): void;
	/** Without giving it a chance. */
	kill(): Promise<unknown>;
}

/** Only the last list of features counts for the browser, so that ours and the caller's become one. */
export function browserArguments(
	profile: string,
	switches: ReadonlyMap<string, string | undefined>,
	isRoot: boolean,
): string[] {
	const disabled = [...DISABLED_FEATURES, ...(switches.get("disable-features")?.split(",") ?? [])];
	const added = [...switches].filter(([name]) => name !== "disable-features");
	return [
		...FLAGS,
		`--user-data-dir=${profile}`,
		`--disable-features=${disabled.join(",")}`,
		...added.map(([name, value]) => (value === undefined ? `--${name}` : `--${name}=${value}`)),
		...(isRoot ? ["--no-sandbox"] : []),
	];
}

/** Tries the programs in order; the error of the last one tells people what is wrong. */
export async function startBrowser(
	programs: readonly string[],
	options: BrowserOptions,
): Promise<RunningBrowser> {
	claimProfile(options.profile);
	let failure = new Error("No Chromium browser was found. Install one, or name it in CORVALEN_BROWSER.");
	for (const program of programs) {
		for (let attempt = 1; attempt <= PROFILE_TRIES; attempt++) {
			const started = await tryProgram(program, options);
			if ("pipe" in started) return started;
			failure = started.failure;
			if (!started.isProfileInUse) break;
			await pause(PROFILE_PAUSE_MS);
		}
	}
	throw failure;
}

/** On a full disk the browser can't open the storage of our pages and begins a new one: all settings would be gone. */
function claimProfile(profile: string): void {
	const trial = join(profile, "trial");
	try {
		mkdirSync(trial, { recursive: true }); // quotas, and a disk with too many files, don't show in any other way
		const piece = Buffer.alloc(ROOM.bytes / ROOM.files);
		for (let count = 0; count < ROOM.files; count++) writeFileSync(join(trial, String(count)), piece);
	} catch (error) {
		const message = `The folder ${profile} can't be written: ${errorMessage(error)}`;
		throw Object.assign(new Error(message), { code: errorCode(error) });
	} finally {
		if (existsSync(trial)) rmSync(trial, { recursive: true });
	}
	removeStrangeLock(join(profile, "SingletonLock"));
}

/**
 * After a crash on a computer that has another name now, or in a home that was copied from one, the browser would ask
 * whether it may start. Of us there is only one.
 */
function removeStrangeLock(lock: string): void {
	if (!lstatSync(lock, { throwIfNoEntry: false })?.isSymbolicLink()) return;
	const owner = readlinkSync(lock).replace(/-\d+$/, "");
	if (owner !== hostname()) rmSync(lock);
}

async function tryProgram(
	program: string,
	options: BrowserOptions,
): Promise<RunningBrowser | { failure: Error; isProfileInUse: boolean }> {
	const child = spawn(
		program,
		browserArguments(options.profile, options.switches, process.getuid?.() === 0),
		{
			stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
			env: {
				...withUnicode(options.environment),
				TMPDIR: findTemporaryFolder(options),
				// Else its reports would lie among those of the user's own browser, and stay when everything else goes.
				BREAKPAD_DUMP_LOCATION: join(options.profile, "crashes"),
			},
			// A signal to our whole group is for us: pages still have to save. Without us the browser ends by itself.
			detached: process.platform !== "win32",
		},
	);
	const [, , stderr, toBrowser, fromBrowser] = child.stdio;
	let said = "";
	stderr?.on("data", (data) => {
		said = `${said}${data}`.slice(-16_000); // must be read on, or the browser stops when the stream is full
	});
	const exited = new Promise<Error | null>((resolve) => {
		child.once("error", resolve).once("exit", () => resolve(null));
	});
	const pipe = new PipeClient(toBrowser as Writable, fromBrowser as Readable, options.onEvent);
	try {
		const version = await pipe.call("Browser.getVersion", {}, { limitMs: START_LIMIT_MS });
		const major = Number(/\/(\d+)/.exec(version.product)?.[1]);
		if (major < OLDEST_VERSION) {
			throw new Error(`it is version ${major}, and ${OLDEST_VERSION} or newer is needed`);
		}
		return {
			pid: child.pid ?? 0,
			pipe,
			end: () => endBrowser(child, pipe, exited),
			// Small enough to be in the pipe when this process ends. A signal would lose what pages have just stored.
			endNow: () => void pipe.call("Browser.close").catch(() => {}),
			kill: () => {
				child.kill("SIGKILL");
				return exited;
			},
		};
	} catch (error) {
		child.kill("SIGKILL");
		const notRun = await exited;
		const ban = findBan(said);
		const reason = notRun?.message ?? ban ?? lastComplaint(said) ?? (error as Error).message;
		return {
			failure: new Error(`The browser ${program} could not be started: ${reason}`),
			// The new process hands over to the old one and leaves without an error.
			isProfileInUse: !ban && (child.exitCode === 0 || child.exitCode === 21),
		};
	}
}

/** Without a folder for its socket the browser ends, as if another one had the profile: on a full disk nobody heard of it. */
function findTemporaryFolder({ environment, profile }: BrowserOptions): string {
	const usual = environment.TMPDIR || tmpdir();
	try {
		rmdirSync(mkdtempSync(join(usual, "corvalen-")));
		return usual;
	} catch {
		return profile;
	}
}

/**
 * It reads the names of files in the locale's encoding, and refuses a folder whose name has other letters. A single
 * setting that isn't installed, as `LANG` may be, takes all others with it.
 */
function withUnicode(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
	const { stdout } = spawnSync("locale", ["charmap"], { env: environment, encoding: "utf8" });
	if (!stdout || stdout.trim() === "UTF-8") return environment; // or a system without such locales
	const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = environment;
	return { ...environment, LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG, LC_ALL: "C.UTF-8" };
}

/** What an administrator forbids is said in plain words, and the browser ends as if all were well. */
const findBan = (said: string): string | undefined =>
	said.split("\n").find((line) => /^[^[].*\badmin/.test(line));

/** Browsers complain a lot that doesn't matter; the fatal line is the last one marked as an error. */
const lastComplaint = (said: string): string | undefined =>
	said
		.split("\n")
		.filter((line) => /ERROR(?!:dbus)|FATAL/.test(line))
		.at(-1)
		?.replace(/^\[.*?\]\s*/, "");

async function endBrowser(
	child: ChildProcess,
	pipe: PipeClient,
	exited: Promise<Error | null>,
): Promise<void> {
	const force = setTimeout(() => child.kill("SIGKILL"), END_LIMIT_MS);
	await pipe.call("Browser.close").catch(() => child.kill());
	await exited;
	clearTimeout(force);
}
