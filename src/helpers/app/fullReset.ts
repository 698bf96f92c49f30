import { existsSync, readdirSync, rmdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { ModelManager } from "#helpers/catalogue/modelManager.ts";
import type { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import { getModelsDirForService } from "#helpers/speech/modelFiles.ts";
import type { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import type { WhisperManager } from "#helpers/speech/whisperManager.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import { type DatabaseManager, databaseFileName } from "#helpers/store/databaseManager.ts";
import { isWrittenByMirror } from "#helpers/store/mirror/mirrorFiles.ts";
import type { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import type { HeldWindows } from "#helpers/windows/context.ts";
import type { ShellApp, ShellSession } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { FORMER_CLEANUP_KEY, PERSISTED_KEYS } from "./configuration/environmentKeys.ts";
import { debugLogger } from "./debugLogger.ts";

/** Where this build finds its services; no user has typed them. */
const SERVICE_ADDRESSES = new Set([
	"SUPABASE_URL",
	"SUPABASE_ANON_KEY",
	"R2_UPDATE_URL",
	"GH_UPDATE_OWNER",
	"GH_UPDATE_REPO",
]);

export interface ResetNeeds {
	app: Pick<ShellApp, "dataPath">;
	session: Pick<ShellSession, "clearCookies">;
	parakeetManager: Pick<ParakeetManager, "stopServer" | "deleteAllParakeetModels">;
	whisperManager: Pick<WhisperManager, "stopServer">;
	modelManager: Pick<ModelManager, "stopServer" | "deleteAllModels">;
	googleCalendarManager: Pick<GoogleCalendarManager, "stop" | "revokeAllTokens">;
	databaseManager: Pick<DatabaseManager, "db" | "initDatabase">;
	audioStorageManager: Pick<AudioStorageManager, "deleteAllAudio">;
	noteFiles: Pick<NoteFiles, "defaultPath">;
	windowManager: Pick<HeldWindows, "mainWindow">;
}

/** Everything that this application has kept of its user goes; then it is as after its first start. */
export async function resetEverything(
	hub: ResetNeeds,
	env: NodeJS.ProcessEnv = process.env,
): Promise<{ success: boolean; message: string; errors: string[] }> {
	const { databaseManager, parakeetManager, modelManager, googleCalendarManager } = hub;
	const inData = (...names: string[]) => join(hub.app.dataPath, ...names);
	const errors: string[] = [];
	/** One failure doesn't keep the rest. */
	const step = async (label: string, run: () => unknown) => {
		try {
			await run();
		} catch (error) {
			errors.push(`${label}: ${errorMessage(error)}`);
		}
	};

	await step("Parakeet stop", () => parakeetManager.stopServer());
	await step("Whisper stop", () => hub.whisperManager.stopServer());
	await step("GCal stop", () => googleCalendarManager.stop());
	await step("GCal revoke", () => googleCalendarManager.revokeAllTokens()); // reads the tokens from the store
	await step("DB close", () => databaseManager.db?.close());
	await step("Audio delete", () => {
		hub.audioStorageManager.deleteAllAudio();
		for (const folder of ["note-audio", "meeting-audio"]) remove(inData(folder));
		removeNoteFiles(hub.noteFiles.defaultPath);
	});
	await step("Whisper models", () => remove(getModelsDirForService("whisper")));
	await step("Parakeet models", async () => {
		const { success, error } = await parakeetManager.deleteAllParakeetModels();
		if (!success) throw new Error(error);
	});
	await step("LLM models", async () => {
		await modelManager.stopServer();
		await modelManager.deleteAllModels();
	});
	await step("DB file", () => {
		const file = inData(databaseFileName(env.NODE_ENV === "development"));
		for (const ending of ["", "-wal", "-shm"]) rmSync(file + ending, { force: true });
	});
	await step("Env file", () => rmSync(inData(".env"), { force: true }));
	await step("Secure keys", () => remove(inData("secure-keys")));
	await step("Secret env clear", () => {
		// Plain settings too: they would be in the next `.env` file again.
		for (const name of [...PERSISTED_KEYS, FORMER_CLEANUP_KEY])
			if (!SERVICE_ADDRESSES.has(name)) delete env[name];
	});
	await step("Cookies", () => hub.session.clearCookies());
	await step("localStorage", () => hub.windowManager.mainWindow?.page.run("localStorage.clear()"));
	await step("DB open", () => databaseManager.initDatabase());

	if (errors.length > 0) debugLogger.warn("Cleanup completed with errors", errors, "cleanup");
	return { success: errors.length === 0, message: "Cleanup completed", errors };
}

const remove = (folder: string) => rmSync(folder, { recursive: true, force: true });

/** Only what the application wrote, and only in its own place: a folder that the user chose is the user's. */
function removeNoteFiles(base: string): void {
	if (!existsSync(base)) return;
	for (const folder of ["audio-notes", "audio-meetings"]) remove(join(base, folder));
	const folders = readdirSync(base, { withFileTypes: true }).filter((entry) => entry.isDirectory());
	for (const path of [...folders.map(({ name }) => join(base, name)), base]) {
		const files = readdirSync(path).map((name) => join(path, name));
		const own = files.filter(isWrittenByMirror);
		for (const file of own) rmSync(file);
		if (own.length === files.length) rmdirSync(path);
	}
}
