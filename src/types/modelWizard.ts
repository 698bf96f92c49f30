/** Why the model wizard is open, and how it ended. */
export interface ModelWizardOptions {
	role: "stt" | "llm" | "both";
	source: "engine" | "onboarding" | "gate";
}
export interface ModelWizardResult {
	completed?: boolean;
	skipped?: boolean;
	modelsIncomplete?: boolean;
}
