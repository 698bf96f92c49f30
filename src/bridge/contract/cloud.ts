import { as, domain, event, optional, request } from "#bridge/define.ts";
import type {
	CloudApiRequest,
	CloudHealth,
	CloudScopeModel,
	ReferralInvite,
	ReferralStats,
} from "#types/account.ts";
import type { DashboardStats, ProviderUsageStats, ServiceHealth } from "#types/activity.ts";
import type { CloudReasonAnswer, CloudReasonOptions } from "#types/reasoning.ts";
import type { Result } from "#types/result.ts";
import type {
	ChunkedUploadProgress,
	CloudSttReport,
	CloudTranscript,
	NoteRecordingProvider,
	SttConfig,
} from "#types/speech.ts";

export const cloud = domain({
	authClearSession: optional(request("auth-clear-session", as<() => Result>())),
	authGetToken: optional(request("auth-get-token", as<() => string | null>())),
	authSetToken: optional(request("auth-set-token", as<(token: string) => void>())),
	/** The whole address that the sign-in returned to. */
	onSupabaseAuthCallback: optional(event("supabase-auth-callback", as<string>())),
	onWorkspaceInvitationToken: optional(event("workspace-invitation-token", as<string>())),

	cloudHealthCheck: optional(request("cloud-health-check", as<() => CloudHealth>())),
	syncProviderModels: optional(
		request("sync-provider-models", as<() => Result<{ data?: Record<string, unknown> }>>()),
	),
	/** By the role that the models serve. */
	getLocalCloudModels: optional(
		request(
			"get-local-cloud-models",
			as<() => { success: boolean; data: Record<string, CloudScopeModel[]> }>(),
		),
	),
	cloudTranscribe: optional(
		request(
			"cloud-transcribe",
			as<
				(
					audioBuffer: Uint8Array,
					options: {
						language?: string;
						prompt?: string;
						/** "false" when the cloud's cleanup follows. */
						sendLogs?: string;
					},
				) =>
					| ({ success: true; clientTranscriptionId: string } & CloudTranscript & CloudSttReport)
					| { success: false; error: string; code?: string; messageKey?: string }
			>(),
		),
	),
	cloudReason: optional(
		request("cloud-reason", as<(text: string, options: CloudReasonOptions) => Result<CloudReasonAnswer>>()),
	),
	cloudApiRequest: optional(
		request("cloud-api-request", as<(options: CloudApiRequest) => Result<{ data: unknown }>>()),
	),
	/** Tells the account of a dictation that was streamed. */
	cloudStreamingUsage: optional(
		request(
			"cloud-streaming-usage",
			as<
				(
					text: string,
					audioDurationSeconds: number,
					report: Omit<CloudSttReport, "sttWordCount" | "audioDurationMs"> & {
						sendLogs?: boolean;
						audioSizeBytes?: number;
						audioFormat?: string;
						clientTotalMs?: number;
					},
				) => Result<Record<string, unknown>>
			>(),
		),
	),
	/** null: it could not be had, and the window keeps its defaults. */
	getSttConfig: optional(request("get-stt-config", as<() => Result<SttConfig> | null>())),
	getNoteRecordingConfig: optional(
		request("get-note-recording-config", as<() => Result<{ providers: NoteRecordingProvider[] }> | null>()),
	),

	transcribeAudioFileCloud: optional(
		request("transcribe-audio-file-cloud", as<(filePath: string) => Result<CloudTranscript>>()),
	),
	transcribeAudioFileByok: optional(
		request(
			"transcribe-audio-file-byok",
			as<
				(options: {
					filePath: string;
					apiKey: string;
					baseUrl: string;
					model: string;
				}) => Result<{ text: string }>
			>(),
		),
	),
	onUploadTranscriptionProgress: optional(
		event("upload-transcription-progress", as<ChunkedUploadProgress>()),
	),
	getServiceHealth: optional(request("get-service-health", as<() => ServiceHealth>())),
	getProviderUsageStats: optional(request("get-provider-usage-stats", as<() => ProviderUsageStats>())),
	getAppMetrics: optional(request("get-app-metrics", as<() => DashboardStats>())),

	getReferralStats: optional(request("get-referral-stats", as<() => ReferralStats>())),
	/** Without a cloud there is no invitation, only a text that says why. */
	sendReferralInvite: optional(
		request(
			"send-referral-invite",
			as<(email: string) => { success: boolean; invite?: ReferralInvite; error?: string }>(),
		),
	),
	getReferralInvites: optional(request("get-referral-invites", as<() => { invites: ReferralInvite[] }>())),
});
