/*
 * Mixes the recorded tracks into one WAV file without loading them whole. The header comes first,
 * so the length is taken from the longest track beforehand. Then the same second is read from each
 * track, mixed and appended, until that length is reached.
 */
import { type FileHandle, open } from "node:fs/promises";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { mixPcm16 } from "#utils/speech/mixPcm.ts";
import { CAPTURE_SAMPLE_RATE } from "#utils/speech/pcmResampler.ts";
import { wavHeader } from "#utils/speech/wav.ts";
import { hasRoomFor } from "./sessionTrack.ts";
import type { RecordedTrack } from "./transcribeSession.ts";

/** Both sides as one recording, a second at a time. */
export async function storeMix(tracks: readonly RecordedTrack[], path: string): Promise<void> {
	const bytes = Math.max(...tracks.map((track) => track.bytes));
	const files: FileHandle[] = [];
	const opened = async (name: string, flags?: string) => {
		const file = await open(name, flags, 0o600);
		files.push(file);
		return file;
	};
	try {
		const target = await opened(path, "w");
		// The target is opened before this, because free space can only be asked for a path that
		// exists.
		if (!hasRoomFor(bytes, path)) throw new Error("ENOSPC: no room for the recording's sound");
		const sources = [];
		for (const track of tracks) sources.push(await opened(track.path));
		await target.write(wavHeader(bytes, CAPTURE_SAMPLE_RATE));
		for (let at = 0; at < bytes; at += BYTES_PER_SECOND) {
			const sides = await Promise.all(sources.map((source) => readSecond(source, at)));
			// A track that has ended gives an empty piece and is left out. With 100,000 and 60,000
			// bytes, the shorter one gives 48,000, 12,000 and then 0.
			await target.write(mixPcm16(sides.filter((side) => side.length > 0)));
		}
	} finally {
		// Each file is noted as soon as it opens, so those opened before a failure are closed too.
		await Promise.all(files.map((file) => file.close()));
	}
}

async function readSecond(file: FileHandle, at: number): Promise<Uint8Array> {
	const second = Buffer.alloc(BYTES_PER_SECOND);
	const { bytesRead } = await file.read(second, 0, second.length, at);
	return second.subarray(0, bytesRead);
}
