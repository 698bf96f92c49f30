/*
 * Runs the compiled Linux helper against a real sound server on a test desktop, with two listeners
 * sharing it. Beeps are played while outputs come, change and go, and what each listener received
 * is searched for loud samples. Later steps check what must stay unheard, then kill the helper and
 * expect another to take over. The steps build on each other: tracks only grow, so each check
 * looks at what came after a remembered length.
 */
import { mkdirSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { compileHelper } from "#testing/compileHelper.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { startDesktop, until } from "#testing/testDesktop.ts";
import { startMicrophone } from "#testing/virtualMicrophone.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";
import { LinuxPortalAudioManager } from "./linuxPortalAudioManager.ts";
import { SharedSystemAudio } from "./systemAudio.ts";

/**
 * 24,000 samples a second of two bytes each.
 */
const BYTES_PER_MS = 48;

test("what the computer plays is heard in its place by all who listen, whatever happens to outputs and helper", async () => {
	const desktop = await startDesktop({ hasCompositor: false });
	onTestFinished(() => desktop.end());
	await startMicrophone(desktop);
	vi.stubEnv("XDG_RUNTIME_DIR", desktop.env.XDG_RUNTIME_DIR);
	onTestFinished(() => void vi.unstubAllEnvs());
	const folder = temporaryFolder();
	mkdirSync(join(folder, "resources", "bin"), { recursive: true });
	compileHelper("linux-system-audio-helper", join(folder, "resources", "bin", "linux-system-audio-helper"));
	const beep = join(folder, "beep.wav");
	// Half a second of a rising ramp that starts again every 50 samples, 480 times a second, with
	// a peak of 49 * 400 = 19,600.
	writeFileSync(
		beep,
		pcm16ToWav(new Uint8Array(Int16Array.from({ length: 12_000 }, (_, i) => (i % 50) * 400).buffer), 24_000),
	);

	const message = vi.fn<() => Promise<number>>(async () => 0);
	const app = { appPath: folder, resourcesPath: null, dataPath: folder };
	const portal = new LinuxPortalAudioManager({ app, dialogs: { message }, log: silentLog });
	// One restart pause: the first restart is only logged, and a failure of that one would reach
	// `lost`.
	const audio = new SharedSystemAudio(portal, silentLog, [50]);
	onTestFinished(() => audio.end());
	const tracks: Record<string, Buffer[]> = { first: [], second: [] };
	const lost = vi.fn<(error: Error | null) => void>();
	const listen = (name: string) => audio.listen(name, (pcm) => tracks[name]?.push(pcm), lost);
	const heard = (name: string) => Buffer.concat(tracks[name] ?? []);
	// Odd places hold the high byte of a little-endian sample. From 11 to 127 it means a sample of
	// at least 2,816; faint negative ones have a high byte near 255 and must not count.
	const isLoud = (pcm: Buffer) => pcm.some((byte, index) => index % 2 === 1 && byte > 10 && byte < 128);
	/** The helper needs a moment for an output that is new. */
	const expectBeep = async (...output: string[]) => {
		const from = heard("second").length;
		// The beep is repeated until one is heard, and only sound after `from` counts, so an
		// earlier beep can't satisfy this.
		await until(async () => {
			await desktop.run("paplay", ...output, beep);
			return isLoud(heard("second").subarray(from));
		}, "a beep");
	};

	expect(await Promise.all([listen("first"), listen("second")])).toEqual([{ armed: true }, { armed: true }]);
	// Both listeners wait for the same start, so the user is asked once.
	expect(message).toHaveBeenCalledTimes(1);
	expect(statSync(join(folder, ".linux-system-audio-restore-token.json")).mode & 0o777).toBe(0o600);
	const begun = performance.now();
	await until(() => performance.now() - begun > 1500);
	expect(isLoud(heard("first"))).toBe(false);
	// Silence must arrive as well: after 1,500 ms the track should hold about 72,000 bytes.
	const behindMs = () => performance.now() - begun - heard("first").length / BYTES_PER_MS;
	await until(() => Math.abs(behindMs()) < 700, "a track as long as the time that has passed");

	await expectBeep();
	const device = ["sink_name=headset", "sink_properties=device.class=sound"];
	// Prints the module's number, which is needed to unload it again.
	const headset = await desktop.run("pactl", "load-module", "module-null-sink", ...device);
	await expectBeep("--device=headset"); // as calls do, whatever the default is
	await desktop.run("pactl", "set-default-sink", "headset");
	await expectBeep();
	await desktop.run("pactl", "unload-module", headset);
	await expectBeep();
	expect(isLoud(heard("first"))).toBe(true);

	const speak = () => desktop.run("paplay", "--client-name=speech-dispatcher-espeak-ng", beep); // a screen reader
	await speak(); // its first sound may be heard
	const before = heard("second").length;
	await speak();
	await desktop.run("paplay", "--device=room", beep); // what the microphone hears
	await until(() => heard("second").length > before + 600 * BYTES_PER_MS, "the time in which it spoke");
	// The first 200 ms are left out, since the end of the first speech may still arrive then.
	expect(isLoud(heard("second").subarray(before + 200 * BYTES_PER_MS))).toBe(false);
	await expectBeep();

	await audio.leave("first");
	const [helper] = (await desktop.run("pgrep", "-P", String(process.pid), "-f", `^${folder}`)).split("\n");
	// Killed this way it can't end in order, so the shared audio has to notice and start another.
	process.kill(Number(helper), "SIGKILL");
	// About 208 ms more sound than the dead helper had delivered so far.
	const end = heard("second").length + 10_000;
	await until(() => heard("second").length > end, "sound of another helper");
	await expectBeep();
	expect(lost).not.toHaveBeenCalled();
	await audio.leave("second");
	// pgrep fails when it finds nothing, which shows that the helper ended with its last listener.
	await expect(desktop.run("pgrep", "-P", String(process.pid), "-f", `^${folder}`)).rejects.toThrow("pgrep");
});
