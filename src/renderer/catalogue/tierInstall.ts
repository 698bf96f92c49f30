export type TierInstallStage = "idle" | "speech" | "language" | "done" | "cancelled" | "error";

export interface TierInstallState {
	stage: TierInstallStage;
	/** Over both files, 0 to 100. */
	percent: number;
	currentModelId: string | null;
	error: string | null;
}
