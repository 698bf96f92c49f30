/*
 * Checks where batchRecordingConfigureRoots lets recordings be written: a folder outside the data
 * folder is refused and nothing is created there, while one inside it is accepted.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { BatchRecordingManager } from "#helpers/meetings/capture/batchRecordingManager.ts";
import { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { batchRecordingHandlers } from "./batchRecordingHandlers.ts";

test("a window can't have recordings written wherever it likes", () => {
	const [dataPath, elsewhere] = [temporaryFolder(), temporaryFolder()];
	const { batchRecordingConfigureRoots: configure } = batchRecordingHandlers({
		batchRecordings: new BatchRecordingManager({ dataPath, log: silentLog }),
		noteFiles: new NoteFiles({ databaseManager: {} as never, dataPath, log: silentLog }),
	} as never);
	// Note files are switched on in both cases, so the path alone decides the result.
	const roots = (noteFilesPath: string) => configure({ noteFilesEnabled: true, noteFilesPath });
	expect(roots(elsewhere)).toMatchObject({ success: false });
	// The refusal alone isn't enough: the folder must not have been made before the path was
	// turned down.
	expect(existsSync(join(elsewhere, "audio-notes"))).toBe(false);
	const own = join(dataPath, "notes");
	expect(roots(own)).toMatchObject({ success: true, roots: { notes: join(own, "audio-notes") } });
});
