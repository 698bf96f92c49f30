/*
 * Offers one button that takes an audio file by click or by drop. Both ways end in upload.select,
 * which puts the file into the shared upload store; transcription isn't started here. A click asks
 * the bridge for a path and then for the size, while a dropped File brings its size along and
 * needs just its path looked up.
 */
import "./upload.css";
import { Upload } from "lucide-react";
import { type DragEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { isAudioFileName } from "#utils/activity/uploadRules.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { upload } from "./uploadStore.ts";

/** While the dialog is open, a second click would open another one over it. */
let isBrowsing = false;
async function browse(): Promise<void> {
	if (isBrowsing) return;
	isBrowsing = true;
	// Cleared in finally, so a dialog that rejects doesn't block later clicks.
	const { filePath } = await bridge.selectAudioFile().finally(() => {
		isBrowsing = false;
	});
	if (!filePath) return;
	const sizeBytes = await bridge.getFileSize(filePath);
	// Splits at both kinds of slash, so /a/b.mp3 and C:\a\b.mp3 both give b.mp3. An empty last
	// piece falls back to "audio".
	upload.select({ name: filePath.split(/[/\\]/).at(-1) || "audio", path: filePath, sizeBytes });
}

/** Takes the first of the files, unless it has no sound. */
function take(file: File | undefined): void {
	if (!file || !isAudioFileName(file.name)) return;
	const path = bridge.getPathForFile(file);
	if (path) upload.select({ name: file.name, path, sizeBytes: file.size });
}

export function DropZone() {
	const { t } = useTranslation();
	const [isOver, setIsOver] = useState(false);
	const follow = (event: DragEvent) => {
		event.preventDefault(); // else the window would open the file
		// Dragleave and drop come through here as well and clear the highlight.
		setIsOver(event.type === "dragover");
	};
	return (
		<button
			type="button"
			className={classes("upload-place upload-drop", isOver && "is-over")}
			onClick={() => inBackground(logger, "Choosing an audio file", browse)}
			onDragOver={follow}
			onDragLeave={follow}
			onDrop={(event) => {
				follow(event);
				// Undefined when something other than a file is dropped, such as marked text; take
				// then does nothing.
				take(event.dataTransfer.files[0]);
			}}
		>
			<Icon of={Upload} />
			<b>{t(isOver ? "notes.upload.dropToUpload" : "notes.upload.dropOrBrowse")}</b>
			{!isOver && <span className="muted small">{t("notes.upload.supportedFormats")}</span>}
		</button>
	);
}
