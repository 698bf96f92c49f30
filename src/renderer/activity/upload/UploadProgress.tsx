/*
 * Shows a running transcription: the bar, who is at work, and below that the count of parts or,
 * without parts, the file's name. It has no state or timer of its own; percent and parts arrive
 * with each change of the upload store.
 */
import { useTranslation } from "react-i18next";
import { Progress } from "#renderer/ui/Marks.tsx";
import type { UploadState } from "./uploadStore.ts";
import type { UploadEngine } from "./useUploadEngine.ts";

interface UploadProgressProps {
	work: Extract<UploadState, { stage: "transcribing" }>;
	engine: UploadEngine;
}
export function UploadProgress({ work, engine }: UploadProgressProps) {
	const { file, percent, parts } = work;
	const { t } = useTranslation();
	// The sentences are keyed by route and one is picked; both own routes name the provider.
	const words = {
		local: t("notes.upload.transcribingLocal"),
		account: t("notes.upload.transcribingCloud"),
		ownKey: t("notes.upload.transcribingProvider", { provider: engine.provider }),
		ownServer: t("notes.upload.transcribingProvider", { provider: engine.provider }),
	}[engine.route];
	return (
		<div className="upload-place" role="status">
			<span className="bars upload-bars" aria-hidden="true">
				<i />
				<i />
				<i />
				<i />
				<i />
				<i />
				<i />
			</span>
			<div className="mb-3 w-64 max-w-full">
				<Progress label={words} percent={percent} />
			</div>
			<span>{words}</span>
			<span className="muted small num max-w-full truncate">
				{parts ? t("notes.upload.chunkProgress", { ...parts }) : file.name}
			</span>
		</div>
	);
}
