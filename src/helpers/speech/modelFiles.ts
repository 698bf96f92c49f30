/*
 * Places each service's models under one cache folder, describes and deletes models that are a
 * single file, and turns audio from callers into bytes. Deleting a whole folder goes through the
 * deletion of a single file, so that freed sizes are counted in one way.
 */
import { existsSync, statSync } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { discardPartials } from "#helpers/catalogue/downloads/housekeeping.ts";
import type { SpeechModelDeleteResult, SpeechModelResult, SpeechModelsDeleteResult } from "#types/engines.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

const BYTES_PER_MB = 1_048_576;
/**
 * Rounds to whole megabytes: 1,572,864 bytes are 1.5 and give 2, while anything below half a
 * megabyte gives 0.
 */
export const inMb = (bytes: number) => Math.round(bytes / BYTES_PER_MB);

/** Holds the models of all engines. */
export const getCacheRoot = (): string => join(homedir(), ".cache", "orvasi");
export const getModelsDirForService = (service: string): string => join(getCacheRoot(), `${service}-models`);

export function describeModelFile(model: string, path: string): SpeechModelResult {
	// One look at the disk tells both whether the file exists and its size. An empty file has size
	// 0, not undefined, and counts as downloaded.
	const size = statSync(path, { throwIfNoEntry: false })?.size;
	if (size === undefined) return { model, downloaded: false, success: true };
	return { model, downloaded: true, path, size_bytes: size, size_mb: inMb(size), success: true };
}

export async function deleteModelFile(model: string, path: string): Promise<SpeechModelDeleteResult> {
	if (!existsSync(path)) return { model, deleted: false, error: "Model not found", success: false };
	// Read before the removal, as afterwards there is nothing left to measure.
	const { size } = await stat(path);
	await rm(path);
	return { model, deleted: true, freed_bytes: size, freed_mb: inMb(size), success: true };
}

/** With what stopped downloads have left. */
export async function deleteModelFiles(folder: string, extension: string): Promise<SpeechModelsDeleteResult> {
	let deleted = 0;
	let freed = 0;
	try {
		// A folder that doesn't exist is a success with nothing deleted.
		const names = existsSync(folder) ? await readdir(folder) : [];
		for (const name of names.filter((entry) => entry.endsWith(extension))) {
			const result = await deleteModelFile(name, join(folder, name)).catch(() => null); // in use: it stays
			if (!result?.deleted) continue;
			deleted++;
			freed += result.freed_bytes ?? 0;
		}
		await discardPartials(folder);
	} catch (error) {
		return { success: false, error: errorMessage(error) };
	}
	return { success: true, deleted_count: deleted, freed_bytes: freed, freed_mb: inMb(freed) };
}

/** Audio as windows and other callers hand it over: bytes of any kind, or Base64. */
export function toAudioBytes(audio: unknown): Uint8Array {
	const bytes = readBytes(audio);
	if (!bytes) throw new Error(`Unsupported audio data type: ${audio === null ? "null" : typeof audio}`);
	if (bytes.length === 0) throw new Error("Audio buffer is empty - no audio data received");
	return bytes;
}
function readBytes(audio: unknown): Uint8Array | null {
	if (audio instanceof Uint8Array) return audio;
	// A view may cover only part of its buffer, so its offset and length must go along.
	if (ArrayBuffer.isView(audio)) return new Uint8Array(audio.buffer, audio.byteOffset, audio.byteLength);
	if (audio instanceof ArrayBuffer) return new Uint8Array(audio);
	return typeof audio === "string" ? Buffer.from(audio, "base64") : null;
}
