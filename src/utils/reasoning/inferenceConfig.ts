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

/** For programs that run a model themselves. The local server has defaults of its own (`llamaWire.ts`). */
export class InferenceConfigManager {
	private static instance: InferenceConfigManager | undefined;
	private config: Omit<InferenceConfig, "threads"> & Partial<InferenceConfig> = {
		...USE_CASES.reasoning,
		maxTokens: 512,
		contextSize: 2048,
		timeout: 30_000,
	};

	static getInstance(): InferenceConfigManager {
		InferenceConfigManager.instance ??= new InferenceConfigManager();
		return InferenceConfigManager.instance;
	}

	/** @param processors of this computer; each process asks for them in its own way */
	getConfig(processors: number): InferenceConfig {
		return { threads: this.getOptimalThreadCount(processors), ...this.config };
	}
	updateConfig(changes: Partial<InferenceConfig>): void {
		this.config = { ...this.config, ...changes };
	}
	/** The rest of the computer stays usable. */
	getOptimalThreadCount(processors: number): number {
		return Math.max(1, Math.floor(processors * 0.75));
	}
	getConfigForUseCase(useCase: keyof typeof USE_CASES): Partial<InferenceConfig> {
		return { ...USE_CASES[useCase] };
	}
}
export const inferenceConfig = InferenceConfigManager.getInstance();
