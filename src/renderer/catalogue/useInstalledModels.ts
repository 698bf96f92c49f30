import { useCallback, useEffect, useRef, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { DownloadJob } from "#types/downloads.ts";
import { isDownloadActive } from "#utils/catalogue/downloadProgress.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { downloadJobId, type ModelType } from "./requestModel.ts";

export interface InstalledModel {
	id: string;
	isDownloaded: boolean;
}
export async function readModels(type: ModelType): Promise<InstalledModel[]> {
	if (type === "llm") {
		return (await bridge.modelGetAll()).map(({ id, isDownloaded }) => ({ id, isDownloaded }));
	}
	const answer = await (type === "whisper" ? bridge.listWhisperModels() : bridge.listParakeetModels());
	if (!answer.success) throw new Error("The models can't be listed");
	return answer.models.map(({ model, downloaded }) => ({ id: model, isDownloaded: downloaded }));
}

/**
 * All models of a kind, as the main process finds them on disk; the last ones stay when it can't.
 *
 * @param onMissing called when the selected model is neither on disk nor on its way
 */
export function useInstalledModels(
	type: ModelType,
	selected: string,
	onMissing: (models: readonly InstalledModel[]) => void,
) {
	const [models, setModels] = useState<readonly InstalledModel[]>([]);
	/** Null when the screen has gone. */
	const now = useRef<{ selected: string; onMissing: typeof onMissing } | null>(null);
	useEffect(() => {
		now.current = { selected, onMissing };
		return () => {
			now.current = null;
		};
	});
	const reads = useRef({ begun: 0, shown: 0 });

	const read = useCallback(() => {
		const turn = ++reads.current.begun;
		const asked = now.current?.selected;
		const show = ([found, jobs]: [InstalledModel[], DownloadJob[]]) => {
			if (turn < reads.current.shown) return;
			reads.current.shown = turn;
			setModels(found);
			// What has been chosen since then may have arrived after this list was made.
			if (!asked || asked !== now.current?.selected) return;
			if (isDownloadActive(jobs.find(({ id }) => id === downloadJobId(type, asked)))) return;
			if (!found.some(({ id, isDownloaded }) => id === asked && isDownloaded)) now.current.onMissing(found);
		};
		return Promise.all([readModels(type), bridge.getDownloadJobs().catch(() => [])]).then(
			show,
			(error: unknown) =>
				logger.error("Failed to load models", { type, error: errorMessage(error) }, "models"),
		);
	}, [type]);
	// biome-ignore lint/correctness/useExhaustiveDependencies: another choice may name a file that has gone
	useEffect(() => void read(), [read, selected]);
	useEffect(() => {
		const look = () => void read();
		addEventListener("focus", look); // another window may have deleted some
		return () => removeEventListener("focus", look);
	}, [read]);
	return { models, read };
}
