import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { compileHelper } from "#testing/compileHelper.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { MeetingAecManager } from "./meetingAecManager.ts";

const PIECE = 2400; // samples, 100 ms
const noise = Int16Array.from({ length: PIECE * 80 }, () => (Math.random() - 0.5) * 16_000);
const echo = noise.map((_, index) => (noise[index - 960] ?? 0) / 2); // 40 ms later
const pieceOf = (sound: Int16Array, index: number) =>
	new Uint8Array(sound.slice(index * PIECE, (index + 1) * PIECE).buffer);
const energyOf = (pcm: Buffer) => {
	let sum = 0;
	for (let at = 0; at + 1 < pcm.length; at += 2) sum += pcm.readInt16LE(at) ** 2;
	return sum;
};

test.runIf(process.platform === "linux")(
	"an echo goes, and all of the microphone's sound comes back",
	async () => {
		const appPath = temporaryFolder();
		const bin = join(appPath, "resources", "bin");
		mkdirSync(bin, { recursive: true });
		compileHelper("meeting-aec-helper-linux", join(bin, `meeting-aec-helper-linux-${process.arch}`));
		const canceller = new MeetingAecManager({ appPath, resourcesPath: null }, silentLog);
		const chunks: Buffer[] = [];
		const onError = vi.fn<(error: Error) => void>();
		expect(await canceller.start({ onMicChunk: (pcm) => chunks.push(pcm), onError })).toBe(true);
		for (let index = 0; index < 80; index++) {
			canceller.processMicBuffer(pieceOf(echo, index));
			canceller.processSystemBuffer(pieceOf(noise, index));
			await canceller.drain();
		}
		await canceller.stop();
		const cleaned = Buffer.concat(chunks);
		expect(cleaned).toHaveLength(echo.byteLength);
		const end = echo.byteLength / 2; // it has learnt the room by then
		expect(energyOf(cleaned.subarray(end))).toBeLessThan(
			energyOf(Buffer.from(echo.buffer).subarray(end)) / 10,
		);
		expect(canceller.processMicBuffer(new Uint8Array(2))).toBe(false);
		expect(onError).not.toHaveBeenCalled();
	},
);
