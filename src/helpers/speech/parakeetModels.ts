/*
 * Handles models that are folders of several files: it tells whether one is complete, measures,
 * deletes and installs it. Completeness is decided by the presence of a fixed set of files, and
 * the same test guards both the description of a model and its installation. An archive is
 * unpacked into a scratch folder first, and the model moves to its final path only after passing
 * that test.
 */
import { existsSync, statSync } from "node:fs";
import { readdir, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { withUnpacked } from "#helpers/catalogue/downloads/archive.ts";
import { discardPartials, SCRATCH_PREFIX } from "#helpers/catalogue/downloads/housekeeping.ts";
import type { ParakeetModelInfo } from "#models/builtInCatalogue.ts";
import type { SpeechModelDeleteResult, SpeechModelResult, SpeechModelsDeleteResult } from "#types/engines.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inMb } from "./modelFiles.ts";

const ENCODER = "encoder.int8.onnx";
/**
 * The server is started with exactly these names, so a change here needs the same change in its
 * arguments.
 */
const FILES = [ENCODER, "decoder.int8.onnx", "joiner.int8.onnx", "tokens.txt"];

/**
 * Looks only at whether the files exist, not at their content.
 */
const missingIn = (folder: string): string[] => FILES.filter((name) => !existsSync(join(folder, name)));
export const isModelFolder = (folder: string): boolean => missingIn(folder).length === 0;
/** Of the encoder, which is nearly all of it. */
const sizeOfModel = (folder: string): number =>
	statSync(join(folder, ENCODER), { throwIfNoEntry: false })?.size ?? 0;

export function describeModelFolder(model: string, path: string): SpeechModelResult {
	// An absent or incomplete model is a valid answer, hence success without a download.
	if (!isModelFolder(path)) return { model, downloaded: false, success: true };
	const size = sizeOfModel(path);
	return { model, downloaded: true, path, size_bytes: size, size_mb: inMb(size), success: true };
}

export async function deleteModelFolder(model: string, path: string): Promise<SpeechModelDeleteResult> {
	const refuse = (error: string) => ({ model, deleted: false, error, success: false });
	if (!existsSync(path)) return refuse("Model not found");
	// Measured before the removal. Only the encoder counts, so the freed size is a little too low,
	// and it is 0 for a folder without one.
	const size = sizeOfModel(path);
	try {
		await rm(path, { recursive: true });
	} catch (error) {
		// Returned rather than thrown, so that deleteModelFolders() can go on with the next
		// folder.
		return refuse(errorMessage(error));
	}
	return { model, deleted: true, freed_bytes: size, freed_mb: inMb(size), success: true };
}

/** Every folder, whatever its name, with archives and what stopped downloads have left. */
export async function deleteModelFolders(modelsDir: string): Promise<SpeechModelsDeleteResult> {
	let deleted = 0;
	let freed = 0;
	try {
		const entries = existsSync(modelsDir) ? await readdir(modelsDir, { withFileTypes: true }) : [];
		for (const { name } of entries.filter((entry) => entry.isDirectory())) {
			const result = await deleteModelFolder(name, join(modelsDir, name));
			if (!result.deleted) continue;
			deleted++;
			freed += result.freed_bytes ?? 0;
		}
		// Archives are removed as well, but they count neither as deleted models nor towards the
		// freed bytes.
		for (const { name } of entries.filter((entry) => entry.name.endsWith(".tar.bz2"))) {
			await rm(join(modelsDir, name), { force: true });
		}
		await discardPartials(modelsDir);
	} catch (error) {
		return { success: false, error: errorMessage(error) };
	}
	return { success: true, deleted_count: deleted, freed_bytes: freed, freed_mb: inMb(freed) };
}

/** Unpacks an archive beside the model's place, which gets nothing but a whole model. */
export function installModel(
	archive: string,
	path: string,
	info: ParakeetModelInfo,
	signal: AbortSignal,
): Promise<void> {
	// Takes the last part of the path, with either kind of slash, and puts the prefix before it.
	// The scratch folder thus lies in the same parent folder, where a rename can move the model
	// without copying it.
	const scratch = join(path, "..", `${SCRATCH_PREFIX}${path.split(/[/\\]/).at(-1)}`);
	const install = async (unpacked: string) => {
		const found = join(unpacked, await findModelFolder(unpacked, info.extractDir));
		const missing = missingIn(found);
		if (missing.length > 0) {
			throw new Error(`Extracted model is missing required files: ${missing.join(", ")}`);
		}
		// Runs only after the check, so a faulty archive leaves the existing folder untouched. The
		// old folder has to go first, because a rename can't replace a folder that has files in
		// it.
		await rm(path, { recursive: true, force: true });
		await rename(found, path);
	};
	return withUnpacked(archive, scratch, install, { signal });
}

async function findModelFolder(unpacked: string, expected: string): Promise<string> {
	const entries = await readdir(unpacked, { withFileTypes: true });
	const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
	// The expected name wins wherever it stands in the list. Otherwise the first folder with
	// "parakeet" in its name is taken, so "no-parakeet-tokens" would be accepted here and judged
	// by its files afterwards.
	const found =
		folders.find((name) => name === expected) ?? folders.find((name) => name.includes("parakeet"));
	if (found) return found;
	const names = entries.map(({ name }) => name).join(", ");
	const expectation = `Expected "${expected}", found: [${names}]`;
	throw new Error(`Could not find model directory in extracted archive. ${expectation}`);
}
