import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { isStoppedByUser } from "#utils/catalogue/downloadProgress.ts";
import { settle } from "#utils/lib/settle.ts";
import type { DownloadJobs } from "./downloadJobs.ts";
import { downloadJobId, type ModelRequests, type ModelType, requestModel } from "./requestModel.ts";

export interface ModelDownloadState {
	/** What this window has asked for, until its screens know that it is there. */
	requested: string | null;
	/** Others that have just ended, until the screens know what became of them. */
	ended: readonly string[];
	/** Told to stop. */
	cancelling: string | null;
	/** Until something else is asked for. */
	failure: { of: "download" | "deletion"; modelId: string; error: string; code?: string } | null;
}
type DeletedModel = { success: boolean; error?: string; freed_mb?: number };
type ModelBridge = ModelRequests &
	Pick<AppBridge, "deleteWhisperModel" | "deleteParakeetModel" | "modelDelete">;

/** The files of one kind of models. A window asks for one at a time. */
export function createModelDownload(main: ModelBridge, downloads: DownloadJobs, type: ModelType) {
	const store = createStore<ModelDownloadState>(() => ({
		requested: null,
		ended: [],
		cancelling: null,
		failure: null,
	}));
	const { setState, getState } = store;
	const listeners = new Set<() => unknown>();
	const tellEnded = () => Promise.allSettled([...listeners].map(async (listener) => listener()));
	/** The request that counts: what an earlier one still does changes nothing. */
	let current: object | null = null;

	downloads.store.subscribe(({ jobs }, { jobs: before }) => {
		const ended = [...before.values()].flatMap(({ id, modelId }) =>
			id.startsWith(`${type}:`) && !jobs.has(id) && modelId && modelId !== getState().requested
				? [modelId]
				: [],
		);
		if (ended.length === 0) return;
		setState({ ended });
		void tellEnded().then(() => setState({ ended: [] }));
	});

	return {
		store,
		/** @param onArrived hears of the model before the lists do */
		download: async (modelId: string, onArrived?: (modelId: string) => void): Promise<void> => {
			const run = {};
			current = run;
			setState({ requested: modelId, failure: null });
			const { success, error = "", code } = await requestModel(main, type, modelId);
			if (current === run) {
				if (success) onArrived?.(modelId);
				else if (!isStoppedByUser(error)) setState({ failure: { of: "download", modelId, error, code } });
			}
			await tellEnded(); // else they would call it missing for a moment
			if (current === run) setState({ requested: null });
		},
		/** Of any window's download. Rejects when the main process can't be asked. */
		cancel: async (modelId: string): Promise<void> => {
			setState({ cancelling: modelId });
			try {
				await main.cancelDownloadJob(downloadJobId(type, modelId));
			} finally {
				const isOwn = getState().requested === modelId;
				if (isOwn) current = null;
				setState({ cancelling: null, ...(isOwn && { requested: null }) });
			}
		},
		remove: async (modelId: string): Promise<DeletedModel> => {
			const member = {
				whisper: "deleteWhisperModel",
				parakeet: "deleteParakeetModel",
				llm: "modelDelete",
			} as const;
			const answer = await settle<DeletedModel>(main[member[type]](modelId));
			const { success, error = "" } = answer;
			const isThere = !success && error !== "Model not found";
			setState({ failure: isThere ? { of: "deletion", modelId, error } : null });
			return answer;
		},
		/** Called whenever a download of this kind has ended, in whichever window. */
		onEnded: (listener: () => unknown): (() => void) => {
			listeners.add(listener);
			return () => listeners.delete(listener);
		},
	};
}
