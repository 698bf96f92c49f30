/*
 * Draws the upload screen by the stage that the upload store is in. The children start the steps
 * through that store, and this component picks which of them is mounted, so a change of stage is
 * what moves the screen on. The engine is looked up once here and handed to the children that need
 * it.
 */
import "./upload.css";
import { KeyRound } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { Button } from "#renderer/ui/Button.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { View } from "#renderer/ui/View.tsx";
import { ChosenFile } from "./ChosenFile.tsx";
import { DropZone } from "./DropZone.tsx";
import { EngineSettings } from "./EngineSettings.tsx";
import { UploadDone } from "./UploadDone.tsx";
import { UploadFailed } from "./UploadFailed.tsx";
import { UploadProgress } from "./UploadProgress.tsx";
import { upload } from "./uploadStore.ts";
import { useUploadEngine } from "./useUploadEngine.ts";

/**
 * Both are optional: without onNoteCreated the finished screen has no button that opens the note,
 * and without onOpenSettings the button of the notice does nothing.
 */
export interface UploadAudioViewProps {
	/** "Open Note" was pressed. */
	onNoteCreated?: (noteId: number, workspaceId: number | null) => void;
	/** At a section. */
	onOpenSettings?: (section: string) => void;
}
/** An audio file becomes a note: chosen, transcribed, opened. */
export function UploadAudioView({ onNoteCreated, onOpenSettings }: UploadAudioViewProps) {
	const { t } = useTranslation();
	const state = useStore(upload.store);
	const engine = useUploadEngine();
	const isIdle = state.stage === "idle";
	// Strictly false, so an isReady of null or undefined keeps the drop zone. Past the idle stage
	// the notice stays away, and a file on its way keeps its own view.
	const hasNoEngine = isIdle && engine.isReady === false;
	// The drop zone checks the stage once more because hasNoEngine is false in the later stages
	// too. The comparisons also narrow the union, which lets file and message be read. The engine
	// settings are at hand until the work begins.
	return (
		<View
			className="max-w-160!"
			title={t("notes.upload.title")}
			description={isIdle && !hasNoEngine ? t("notes.upload.using", { model: engine.label }) : undefined}
		>
			{hasNoEngine ? (
				<EmptyState
					icon={KeyRound}
					className="upload-place"
					title={t("notes.upload.noProviderTitle")}
					description={t("notes.upload.noProviderDescription")}
					action={
						<Button look="primary" onClick={() => onOpenSettings?.("transcription")}>
							{t("notes.upload.noProviderAction")}
						</Button>
					}
				/>
			) : (
				state.stage === "idle" && <DropZone />
			)}
			{state.stage === "selected" && <ChosenFile file={state.file} engine={engine} />}
			{state.stage === "transcribing" && <UploadProgress work={state} engine={engine} />}
			{state.stage === "complete" && <UploadDone result={state} onNoteCreated={onNoteCreated} />}
			{state.stage === "error" && <UploadFailed message={state.message} />}
			{(state.stage === "idle" || state.stage === "selected") && <EngineSettings />}
		</View>
	);
}
