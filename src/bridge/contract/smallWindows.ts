import { as, domain, event, optional, pack, request, send, signal } from "#bridge/define.ts";
import type { LocalTranscriptionProvider } from "#types/inference.ts";
import type { ModelWizardOptions, ModelWizardResult } from "#types/modelWizard.ts";
import type { Result } from "#types/result.ts";
import type { Rect } from "#types/shell.ts";

const done = as<() => { success: true }>();

export const smallWindows = domain({
	startDictationPreview: optional(
		request(
			"start-dictation-preview",
			as<(options: { provider: LocalTranscriptionProvider; model: string; language?: string }) => Result>(),
		),
	),
	/** 16-bit PCM, mono, 16000 samples a second. */
	sendDictationPreviewAudio: optional(send("dictation-preview-audio", as<(data: Uint8Array) => void>())),
	stopDictationPreview: optional(
		request("stop-dictation-preview", as<(options?: { showCleanup?: boolean }) => { success: true }>()),
	),
	/** Without text the preview closes. */
	completeDictationPreview: optional(
		request("complete-dictation-preview", as<(payload: { text?: string }) => { success: true }>()),
	),
	dismissDictationPreview: optional(request("dismiss-dictation-preview", done)),
	hideDictationPreview: optional(request("hide-dictation-preview", done)),
	resizeTranscriptionPreviewWindow: optional(
		request(
			"resize-transcription-preview-window",
			as<(width: number, height: number) => Result<{ bounds: Rect }>>(),
		),
	),
	onPreviewText: optional(event("preview-text", as<string>())),
	onPreviewAppend: optional(event("preview-append", as<string>())),
	onPreviewHold: optional(event("preview-hold", as<{ showCleanup: boolean }>())),
	onPreviewResult: optional(event("preview-result", as<{ text: string }>())),
	onPreviewHide: optional(signal("preview-hide")),

	showDictationNotePicker: optional(request("show-dictation-note-picker", as<() => Result>())),
	hideDictationNotePicker: optional(request("hide-dictation-note-picker", done)),
	onNotePickerOpened: optional(signal("note-picker-opened")),
	showModelWizard: optional(
		pack(
			request("show-model-wizard", as<(options?: Partial<ModelWizardOptions>) => Result>()),
			(options): [Partial<ModelWizardOptions>] => [options ?? {}],
		),
	),
	hideModelWizard: optional(request("hide-model-wizard", done)),
	finishModelWizard: optional(
		pack(
			request("model-wizard-finished", as<(result?: ModelWizardResult) => { success: true }>()),
			(result): [ModelWizardResult] => [result ?? {}],
		),
	),
	onModelWizardOpened: optional(event("model-wizard-opened", as<ModelWizardOptions>())),
	onModelWizardResult: optional(event("model-wizard-result", as<ModelWizardResult>())),

	acquireRecordingLock: request(
		"acquire-recording-lock",
		as<(pipeline: string) => { success: true } | { success: false; holder: string }>(),
	),
	releaseRecordingLock: request("release-recording-lock", as<(pipeline: string) => { success: true }>()),
});
