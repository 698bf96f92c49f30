import { createStore } from "zustand/vanilla";
import { downloadFraction, isStoppedByUser } from "#utils/catalogue/downloadProgress.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { settle } from "#utils/lib/settle.ts";
import type { DownloadJobs } from "./downloadJobs.ts";
import { downloadJobId, type ModelRequests, type ModelType, requestModel } from "./requestModel.ts";

export type TierInstallStage = "idle" | EngineRole | "done" | "cancelled" | "error";

export interface TierInstallState {
	stage: TierInstallStage;
	/** Over both files, 0 to 100. */
	percent: number;
	currentModelId: string | null;
	error: string | null;
}
const idle: TierInstallState = { stage: "idle", percent: 0, currentModelId: null, error: null };

export interface InstallStep {
	stage: EngineRole;
	type: ModelType;
	modelId: string;
	/** 0: not known. */
	sizeBytes: number;
}
const UNNAMED = { speech: "speech-download-failed", text: "model-download-failed" };

/** Installs the models that work together, one after the other, as one piece of work. */
export function createTierInstall(main: ModelRequests, downloads: DownloadJobs) {
	const store = createStore<TierInstallState>(() => idle);
	const { setState } = store;
	/** The install that counts: what an earlier one still does changes nothing. */
	let current: { jobId: string } | null = null;
	/** Downloads that run for an install alone. */
	const ownJobs = new Set<string>();
	const stop = (jobIds: Iterable<string>) =>
		Promise.all([...jobIds].map((jobId) => settle(main.cancelDownloadJob(jobId))));
	const end = (state: Partial<TierInstallState>): void => {
		current = null;
		setState({ ...idle, ...state });
	};

	/** True when all are there, false when it was cancelled or has failed. Tells when speech is. */
	const install = async (steps: readonly InstallStep[], onSpeech = () => {}): Promise<boolean> => {
		downloads.follow();
		const run = { jobId: "" };
		current = run;
		const needed = steps.map(({ type, modelId }) => downloadJobId(type, modelId));
		void stop([...ownJobs].filter((jobId) => !needed.includes(jobId)));
		const weights = steps.map(({ sizeBytes }) => sizeBytes || 1);
		const sum = (some: number[]) => some.reduce((total, weight) => total + weight, 0);
		for (const [index, { stage, type, modelId }] of steps.entries()) {
			const from = sum(weights.slice(0, index)) / sum(weights);
			const share = (weights[index] ?? 0) / sum(weights);
			run.jobId = downloadJobId(type, modelId);
			const { jobId } = run;
			if (!downloads.store.getState().jobs.has(jobId)) ownJobs.add(jobId);
			const percentAt = (fraction: number) => Math.round((from + share * fraction) * 100);
			setState({ stage, percent: percentAt(0), currentModelId: modelId, error: null });
			const unfollow = downloads.store.subscribe(({ jobs }) => {
				const job = current === run && jobs.get(run.jobId);
				if (job) setState({ percent: percentAt(downloadFraction(job) ?? 0) });
			});
			const answer = await requestModel(main, type, modelId);
			ownJobs.delete(jobId);
			unfollow();
			if (current !== run) return false;
			if (!answer.success) {
				const error = answer.error || UNNAMED[stage];
				end(isStoppedByUser(error) ? { stage: "cancelled" } : { stage: "error", error });
				return false;
			}
			if (stage === "speech") onSpeech();
		}
		end({ stage: "done", percent: 100 });
		return true;
	};
	/** What is installed already stays, and what has arrived is used again. */
	const cancel = async (): Promise<void> => {
		if (!current) return;
		const { jobId } = current;
		end({ stage: "cancelled" });
		await stop(new Set([jobId, ...ownJobs])); // it is given up in any case
	};
	/** Nobody wants the models together any more. What was asked for by itself, too, still comes. */
	const leave = (): void => {
		if (!current) return;
		end({ stage: "cancelled" });
		void stop(ownJobs);
	};
	return { store, install, cancel, leave, reset: () => end({}) };
}
