/** Figures of the health dashboard. */

export interface ServiceHealth {
	/**
	 * The type ties no `running` to the field beside it, so a reader has to check for null even
	 * when `running` is true.
	 */
	whisper: { running: boolean; version: string | null };
	parakeet: { running: boolean; model: string | null };
	llama: { running: boolean; model: string | null };
	qdrant: { running: boolean; collectionCount: number };
	ffmpeg: { available: boolean; path: string | null };
	microphone: { deviceCount: number };
	gpu: { cuda: boolean; vulkan: boolean };
}

export interface ProviderUsageStats {
	providers: { name: string; callsToday: number; avgLatencyMs: number; quotaRemaining: number }[];
}

export interface DashboardModelUsage {
	provider: string;
	model: string;
	count: number;
	/**
	 * A sum in milliseconds: 6000 over a `count` of 4 is a mean of 1500.
	 */
	totalDurationMs: number;
}
export interface DashboardRecentNote {
	id: number;
	title: string;
	/**
	 * Any string, not the `NoteType` union, so a switch over it needs a default.
	 */
	note_type: string;
	updated_at: string;
}
export interface DashboardStats {
	summary: {
		/**
		 * Minutes, whereas `modelUsage` counts milliseconds: 90000 there is 1.5 here.
		 */
		totalMinutesRecorded: number;
		totalNotes: number;
		totalTranscriptions: number;
		downloadedModels: number;
		storageBytes: number;
	};
	/** Most used first. */
	modelUsage: DashboardModelUsage[];
	/** Last changed first. */
	recentNotes: DashboardRecentNote[];
}
