/**
 * Keeps the default values for asking a local model in one shared manager. The config starts with
 * the "reasoning" preset and fixed limits, and updateConfig lays partial changes over it. Readers
 * get copies, so a change takes effect only through updateConfig. The presets hold just the four
 * sampling values, so applying one leaves tokens, threads, context size and timeout alone.
 */
export interface InferenceConfig {
	temperature: number;
	maxTokens: number;
	topK: number;
	topP: number;
	repeatPenalty: number;
	threads: number;
	contextSize: number;
	/** Milliseconds. */
	timeout: number;
}
const USE_CASES = {
	reasoning: { temperature: 0.3, topK: 40, topP: 0.9, repeatPenalty: 1.1 },
	creative: { temperature: 0.8, topK: 100, topP: 0.95, repeatPenalty: 1 },
	factual: { temperature: 0.1, topK: 20, topP: 0.85, repeatPenalty: 1.2 },
} satisfies Record<string, Partial<InferenceConfig>>;

/** What a model on this computer is asked with, unless a request says otherwise. */
export class InferenceConfigManager {
	private static instance: InferenceConfigManager | undefined;
	static getInstance(): InferenceConfigManager {
		InferenceConfigManager.instance ??= new InferenceConfigManager();
		return InferenceConfigManager.instance;
	}

	private config: InferenceConfig = {
		...USE_CASES.reasoning,
		maxTokens: 512,
		threads: this.getOptimalThreadCount(),
		contextSize: 2048,
		timeout: 30_000,
	};

	getConfig(): InferenceConfig {
		return { ...this.config };
	}
	updateConfig(changes: Partial<InferenceConfig>): void {
		// A key that is present but undefined also overwrites the old value.
		this.config = { ...this.config, ...changes };
	}
	/** The rest of the computer stays usable. */
	getOptimalThreadCount(): number {
		// Three quarters, rounded down: 8 threads give 6. A single one gives 0.75, which rounds to
		// 0 and is raised to 1.
		return Math.max(1, Math.floor(navigator.hardwareConcurrency * 0.75));
	}
	getConfigForUseCase(useCase: keyof typeof USE_CASES): Partial<InferenceConfig> {
		return { ...USE_CASES[useCase] };
	}
}

export const inferenceConfig = InferenceConfigManager.getInstance();
