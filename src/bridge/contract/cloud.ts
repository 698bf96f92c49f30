import { as, domain, EXPECTED_NOW, event, request } from "#bridge/define.ts";
import type {
	CloudApiRequest,
	CloudHealth,
	CloudScopeModel,
	ReferralInvite,
	ReferralStats,
} from "#types/account.ts";
import type { DashboardStats, ProviderUsageStats, ServiceHealth } from "#types/activity.ts";
import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";
import type { CloudReasonAnswer, CloudReasonOptions } from "#types/reasoning.ts";
import type { Result } from "#types/result.ts";
import type {
	ChunkedUploadProgress,
	CloudSttReport,
	CloudTranscript,
	HeardSpeech,
	NoteRecordingProvider,
	SttConfig,
} from "#types/speech.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";

export const cloud = domain({
	authClearSession: request("auth-clear-session", as<() => Result>()),
	authGetToken: request("auth-get-token", as<() => string | null>()),
	authSetToken: request("auth-set-token", as<(token: string) => void>()),
	/** What the window's client keeps of the session, as text. It opens the account for months. */
	readAccountSession: request("read-account-session", as<() => string | null>()),
	/** Null forgets it. */
	saveAccountSession: request("save-account-session", as<(text: string | null) => void>()),
	/** The whole address that the sign-in returned to. */
	onSupabaseAuthCallback: event("supabase-auth-callback", as<string>(), EXPECTED_NOW),
	onWorkspaceInvitationToken: event("workspace-invitation-token", as<string>(), EXPECTED_NOW),

	cloudHealthCheck: request("cloud-health-check", as<() => CloudHealth>()),
	syncProviderModels: request("sync-provider-models", as<() => Result<{ data?: Record<string, unknown> }>>()),
	/** By the role that the models serve. */
	getLocalCloudModels: request(
		"get-local-cloud-models",
		as<() => { success: boolean; data: Record<string, CloudScopeModel[]> }>(),
	),
	cloudTranscribe: request(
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
	cloudReason: request(
		"cloud-reason",
		as<(text: string, options: CloudReasonOptions) => Result<CloudReasonAnswer>>(),
	),
	cloudApiRequest: request(
		"cloud-api-request",
		as<(options: CloudApiRequest) => Result<{ data: unknown }>>(),
	),
	/** Tells the account of a dictation that was streamed. */
	cloudStreamingUsage: request(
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
	/** null: it could not be had, and the window keeps its defaults. */
	getSttConfig: request("get-stt-config", as<() => Result<SttConfig> | null>()),
	getNoteRecordingConfig: request(
		"get-note-recording-config",
		as<() => Result<{ providers: NoteRecordingProvider[] }> | null>(),
	),

	transcribeAudioFileCloud: request(
		"transcribe-audio-file-cloud",
		as<(filePath: string) => Result<CloudTranscript>>(),
	),
	transcribeAudioFileByok: request(
		"transcribe-audio-file-byok",
		as<(filePath: string, settings: TranscriptionSettingsSnapshot) => Result<CloudTranscript>>(),
	),
	/** By a provider or server of the user's own. */
	transcribeDictation: request(
		"transcribe-dictation",
		as<(recording: Uint8Array, choice: SpeechChoice) => HeardSpeech & { model?: string }>(),
	),
	onUploadTranscriptionProgress: event("upload-transcription-progress", as<ChunkedUploadProgress>()),
	getServiceHealth: request("get-service-health", as<() => ServiceHealth>()),
	getProviderUsageStats: request("get-provider-usage-stats", as<() => ProviderUsageStats>()),
	getAppMetrics: request("get-app-metrics", as<() => DashboardStats>()),

	getReferralStats: request("get-referral-stats", as<() => ReferralStats>()),
	/** Without a cloud there is no invitation, only a text that says why. */
	sendReferralInvite: request(
		"send-referral-invite",
		as<(email: string) => { success: boolean; invite?: ReferralInvite; error?: string }>(),
	),
	getReferralInvites: request("get-referral-invites", as<() => { invites: ReferralInvite[] }>()),

	/**
	 * For the account of the given token, else for the one that is signed in. `seenAt` is the time that its settings bore
	 * when they were last read: after another write the answer is "CHANGED_ELSEWHERE".
	 */
	syncPushSettings: request(
		"sync-push-settings",
		as<
			(
				settings: Record<string, unknown>,
				tokenOverride?: string,
				seenAt?: string,
			) => Result<{ updatedAt: string }>
		>(),
	),
	syncPullSettings: request(
		"sync-pull-settings",
		as<
			(tokenOverride?: string) => {
				settings: Record<string, unknown> | null;
				updatedAt?: string;
				error?: string;
			}
		>(),
	),
});
