/*
 * Runs the tap manager against small shell scripts that play the helper, each in a temporary
 * folder that serves as both application and data folder. The scripts write status lines to
 * standard error and sound to standard output, so that the whole path from process to stored
 * permission is covered. Platform, kernel and processor are handed in, not taken from the
 * computer.
 */
import { mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { AudioTapManager } from "./audioTapManager.ts";

/** A program for Macs with an Intel processor, as far as its first bytes go; the rest is a shell script. */
function tapWith(script: string, { arch = "x64", kernel = "23.2.0" } = {}) {
	const folder = temporaryFolder();
	mkdirSync(join(folder, "resources", "bin"), { recursive: true });
	const header = Buffer.from([0xcf, 0xfa, 0xed, 0xfe, 0x07, 0, 0, 0x01]);
	const file = join(folder, "resources", "bin", "macos-audio-tap");
	writeFileSync(file, Buffer.concat([header, Buffer.from(`\n${script}\n`)]));
	const app = { appPath: folder, resourcesPath: null, dataPath: folder };
	const tap = new AudioTapManager({ app, platform: "darwin", kernel, arch, log: silentLog });
	return { tap, status: join(folder, ".system-audio-permission") };
}
const onError = vi.fn<(error: Error) => void>();

test("a tap that starts is heard, and the permission is known from then on", async () => {
	// The second and fourth arguments are "24000" and "100", so the sound "24000100" proves that
	// the arguments arrived. Its eight bytes are whole samples, and nothing is held back.
	const { tap, status } = tapWith(`echo '{"type":"start"}' >&2; printf "$2$4"; exec sleep 5`);
	// Two requests at once share one probe and its answer.
	expect(await Promise.all([tap.requestAccess(), tap.requestAccess()])).toEqual([true, true]);
	const onChunk = vi.fn<(pcm: Buffer) => void>();
	expect(await tap.start({ onChunk, onError }, () => true)).toBe(true);
	await vi.waitFor(() => expect(String(onChunk.mock.calls[0]?.[0])).toBe("24000100"));
	await tap.stop();
	expect(readFileSync(status, "utf8")).toBe("granted");
	expect(statSync(status).mode & 0o777).toBe(0o600);
});

test("a refusal is kept", async () => {
	const { tap } = tapWith(
		`echo '{"type":"error","code":"permission_denied","message":"No"}' >&2; exec sleep 5`,
	);
	// The script sleeps on after its error line, so the rejection comes from that line and not
	// from an exit.
	await expect(tap.start({ onChunk() {}, onError }, () => true)).rejects.toThrow("No");
	expect(tap.getPermissionStatus()).toBe("denied");
	await tap.stop();
});

test("no program runs for another processor, nor on an older macOS", async () => {
	const sinks = { onChunk() {}, onError };
	await expect(tapWith("", { arch: "arm64" }).tap.start(sinks, () => true)).rejects.toThrow("arm64");
	// Minor version 1 is below 2, so start answers false before it looks at the binary.
	expect(await tapWith("", { kernel: "23.1.0" }).tap.start(sinks, () => true)).toBe(false);
});
