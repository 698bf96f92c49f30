/*
 * Builds the Linux helper, sends it eight seconds of noise as the computer's sound together with a
 * microphone track, and compares what `MeetingAecManager` gives back. One test hides a delayed
 * echo in the microphone's track and expects it to fade; the other has unrelated noise there and
 * expects it unchanged.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { compileHelper } from "#testing/compileHelper.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { MeetingAecManager } from "./meetingAecManager.ts";

const PIECE = 2400; // samples, 100 ms
const newNoise = () => Int16Array.from({ length: PIECE * 80 }, () => (Math.random() - 0.5) * 16_000);
const played = newNoise();
/**
 * Half as loud and later by 24 samples per ms: 40 ms move it by 960 samples, with silence before.
 */
const echo = (delayMs: number) => played.map((_, index) => (played[index - delayMs * 24] ?? 0) / 2);
/**
 * `slice` copies, so the buffer holds this piece alone and not the whole sound.
 */
const pieceOf = (sound: Int16Array, index: number) =>
	new Uint8Array(sound.slice(index * PIECE, (index + 1) * PIECE).buffer);
const energyOf = (pcm: Buffer) => {
	let sum = 0;
	for (let at = 0; at + 1 < pcm.length; at += 2) sum += pcm.readInt16LE(at) ** 2;
	return sum;
};

/** What the program gives back of the microphone's sound. */
async function clean(heard: Int16Array): Promise<Buffer> {
	const appPath = temporaryFolder();
	const bin = join(appPath, "resources", "bin");
	mkdirSync(bin, { recursive: true });
	// Goes where `resolveBinary` looks for it, under the name made from platform and architecture.
	compileHelper("meeting-aec-helper-linux", join(bin, `meeting-aec-helper-linux-${process.arch}`));
	const canceller = new MeetingAecManager({ appPath, resourcesPath: null }, silentLog);
	const chunks: Buffer[] = [];
	const onError = vi.fn<(error: Error) => void>();
	expect(await canceller.start({ onMicChunk: (pcm) => chunks.push(pcm), onError })).toBe(true);
	for (let index = 0; index < 80; index++) {
		// The microphone's piece goes first, then the same 100 ms of the computer's sound, as the
		// helper pairs them by arrival.
		canceller.processMicBuffer(pieceOf(heard, index));
		canceller.processSystemBuffer(pieceOf(played, index));
		await canceller.drain();
	}
	await canceller.stop();
	// Once stopped, the manager takes no more sound.
	expect(canceller.processMicBuffer(new Uint8Array(2))).toBe(false);
	expect(onError).not.toHaveBeenCalled();
	return Buffer.concat(chunks);
}

test.runIf(process.platform === "linux").each([40, 280])(
	"an echo after %i ms goes, and all of the microphone's sound comes back",
	async (delayMs) => {
		const heard = Buffer.from(echo(delayMs).buffer);
		const cleaned = await clean(echo(delayMs));
		expect(cleaned).toHaveLength(heard.length);
		const end = heard.length / 2; // it has learnt the room by then
		expect(energyOf(cleaned.subarray(end))).toBeLessThan(energyOf(heard.subarray(end)) / 10);
	},
);

test.runIf(process.platform === "linux")("with headphones the user's voice stays as it is", async () => {
	const voice = newNoise();
	expect((await clean(voice)).equals(Buffer.from(voice.buffer))).toBe(true);
});
