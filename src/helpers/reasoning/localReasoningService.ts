import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ModelManager, RunOptions } from "#helpers/catalogue/modelManager.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { wholeAnswer } from "#utils/reasoning/providerWire.ts";
import { stripReasoningText } from "#utils/reasoning/reasoningText.ts";

/** Somebody who dictates waits no longer for a summary that is being written. */
const PATIENCE_MS = 2000;
const FEWEST_TOKENS = 512;
const MOST_TOKENS = 4096;

/** How long each waits at most, the load of the model included: whoever dictates, whoever asks, and a summary. */
const LIMITS_MS = { cleanup: 30_000, answer: 300_000, summary: 3_600_000 };

interface Turn {
	isSummary: boolean;
	/** Aborted: nobody waits for it any more. */
	end: AbortSignal;
	/** Broken off, it gets its turn again. */
	run: (signal: AbortSignal) => Promise<void>;
}
interface ReasoningNeeds {
	modelManager: Pick<ModelManager, "ensureLlamaCpp" | "getModelsWithStatus" | "runInference">;
	log?: Log;
	patienceMs?: number;
}

/** The local model works on one text at a time. Others wait: dictations first, then summaries. */
export class LocalReasoningService {
	private readonly waiting: Turn[] = [];
	private current: { turn: Turn; handle: AbortController } | null = null;
	private readonly log: Log;

	constructor(private readonly needs: ReasoningNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	/** Whether there is a program and a model for it. */
	async isAvailable(): Promise<boolean> {
		try {
			await this.needs.modelManager.ensureLlamaCpp();
			const models = await this.needs.modelManager.getModelsWithStatus();
			return models.some(({ isDownloaded }) => isDownloaded);
		} catch {
			return false;
		}
	}

	/**
	 * Whoever is given up is answered once the model is free again.
	 *
	 * @param signal calls it off
	 */
	processText(
		text: string,
		modelId: string,
		config: ReasoningConfig = {},
		signal?: AbortSignal,
	): Promise<string> {
		const { purpose = "answer" } = config;
		const isSummary = purpose === "summary";
		const limit = AbortSignal.timeout(LIMITS_MS[purpose]);
		const end = signal ? AbortSignal.any([limit, signal]) : limit;
		// Only a model that is still being loaded goes on after its question was given up.
		if (purpose === "cleanup" && this.current?.turn.end.aborted) {
			return Promise.reject(new Error("The local model timed out while it was loading"));
		}
		return new Promise((resolve, reject) => {
			const run = async (interrupted: AbortSignal) => {
				try {
					end.throwIfAborted();
					resolve(await this._complete(text, modelId, config, AbortSignal.any([interrupted, end])));
				} catch (error) {
					if (interrupted.aborted && !end.aborted) throw error;
					reject(limit.aborted ? new Error("The local model timed out") : error);
				}
			};
			const turn = { isSummary, end, run };
			this.waiting.push(turn);
			if (!this.current) void this._work();
			else if (!isSummary) this._interruptSummaryFor(turn);
		});
	}

	private async _work(): Promise<void> {
		for (let turn = this._takeNext(); turn; turn = this._takeNext()) {
			const handle = new AbortController();
			this.current = { turn, handle };
			try {
				await turn.run(handle.signal);
			} catch {
				this.waiting.unshift(turn);
			}
		}
		this.current = null;
	}
	private _takeNext(): Turn | undefined {
		const dictation = this.waiting.findIndex(({ isSummary }) => !isSummary);
		return this.waiting.splice(Math.max(dictation, 0), 1)[0];
	}
	private _interruptSummaryFor(turn: Turn): void {
		const interrupt = () => {
			if (this.waiting.includes(turn) && this.current?.turn.isSummary) this.current.handle.abort();
		};
		setTimeout(interrupt, this.needs.patienceMs ?? PATIENCE_MS).unref();
	}

	private async _complete(
		text: string,
		modelId: string,
		config: ReasoningConfig,
		signal: AbortSignal,
	): Promise<string> {
		const startedAt = performance.now();
		const { systemPrompt, disableThinking = true } = config;
		const options: RunOptions = {
			systemPrompt,
			maxTokens: config.maxTokens || calculateMaxTokens(text.length),
			temperature: config.temperature || 0.7,
			disableThinking,
			signal,
		};
		const { maxTokens, temperature } = options;
		const facts = { modelId, length: text.length, maxTokens, temperature, disableThinking };
		this.log.debug("LOCAL_BRIDGE_INFERENCE", facts, "reasoning");
		try {
			const answer = await this.needs.modelManager.runInference(modelId, text, options);
			const whole = wholeAnswer(answer, text, config.purpose);
			const result = disableThinking ? stripReasoningText(whole) : whole.trim();
			const ms = Math.round(performance.now() - startedAt);
			const start = result.length > 100 ? `${result.slice(0, 100)}...` : result;
			this.log.debug("LOCAL_BRIDGE_SUCCESS", { modelId, ms, length: result.length, start }, "reasoning");
			return result;
		} catch (error) {
			this.log.debug("LOCAL_BRIDGE_ERROR", { modelId, error: errorMessage(error) }, "reasoning");
			throw error;
		}
	}
}

/** As much as whoever plans a long text counts with. */
export const calculateMaxTokens = (textLength: number): number =>
	Math.max(FEWEST_TOKENS, Math.min(textLength * 2, MOST_TOKENS));
