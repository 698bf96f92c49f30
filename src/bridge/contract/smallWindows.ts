/*
 * Carries the traffic of the dictation preview, the note picker and the model wizard, and the lock
 * that recording pipelines take in turn. For a preview, audio goes out through a one-way `send`,
 * while text comes back in events between the requests that start and stop it. No event here is
 * given a life, so by the rule of `EventRow` each waits for a page that doesn't listen yet.
 */
import { as, domain, event, pack, request, send, signal } from "#bridge/define.ts";
import type { LocalTranscriptionProvider } from "#types/inference.ts";
import type { ModelWizardOptions, ModelWizardResult } from "#types/modelWizard.ts";
import type { Result } from "#types/result.ts";
import type { Rect } from "#types/shell.ts";

/**
 * One type for the four calls that take nothing and can only succeed. Sharing it is harmless, as
 * `as` gives an empty object and `request` keeps just the channel.
 */
const done = as<() => { success: true }>();

/**
 * The two packed rows spare their handlers an absent argument: `showModelWizard()` goes through
 * the packer as `[{}]`, so the handler's parameter isn't optional though the window's is. A
 * refused `acquireRecordingLock` names the `holder`. Pipelines are plain strings, so the compiler
 * won't notice when the name given to `releaseRecordingLock` differs from the one that acquired.
 */
export const smallWindows = domain({
	startDictationPreview: request(
		"start-dictation-preview",
		as<(options: { provider: LocalTranscriptionProvider; model: string; language?: string }) => Result>(),
	),
	/** 16-bit PCM, mono, 16000 samples a second. */
	sendDictationPreviewAudio: send("dictation-preview-audio", as<(data: Uint8Array) => void>()),
	stopDictationPreview: request(
		"stop-dictation-preview",
		as<(options?: { showCleanup?: boolean }) => { success: true }>(),
	),
	/** Without text the preview closes. */
	completeDictationPreview: request(
		"complete-dictation-preview",
		as<(payload: { text?: string }) => { success: true }>(),
	),
	dismissDictationPreview: request("dismiss-dictation-preview", done),
	hideDictationPreview: request("hide-dictation-preview", done),
	resizeTranscriptionPreviewWindow: request(
		"resize-transcription-preview-window",
		as<(width: number, height: number) => Result<{ bounds: Rect }>>(),
	),
	onPreviewText: event("preview-text", as<string>()),
	onPreviewAppend: event("preview-append", as<string>()),
	onPreviewHold: event("preview-hold", as<{ showCleanup: boolean }>()),
	onPreviewResult: event("preview-result", as<{ text: string }>()),
	onPreviewHide: signal("preview-hide"),

	/** With words that their note refused: the one that is picked gets them, and their recording. */
	showDictationNotePicker: request(
		"show-dictation-note-picker",
		as<(words?: string, transcriptionId?: number | null) => Result>(),
	),
	hideDictationNotePicker: request("hide-dictation-note-picker", done),
	onNotePickerOpened: event("note-picker-opened", as<{ words: string; transcriptionId?: number | null }>()),
	showModelWizard: pack(
		request("show-model-wizard", as<(options?: Partial<ModelWizardOptions>) => Result>()),
		(options): [Partial<ModelWizardOptions>] => [options ?? {}],
	),
	hideModelWizard: request("hide-model-wizard", done),
	finishModelWizard: pack(
		request("model-wizard-finished", as<(result?: ModelWizardResult) => { success: true }>()),
		(result): [ModelWizardResult] => [result ?? {}],
	),
	onModelWizardOpened: event("model-wizard-opened", as<ModelWizardOptions>()),
	onModelWizardResult: event("model-wizard-result", as<ModelWizardResult>()),

	acquireRecordingLock: request(
		"acquire-recording-lock",
		as<(pipeline: string) => { success: true } | { success: false; holder: string }>(),
	),
	releaseRecordingLock: request("release-recording-lock", as<(pipeline: string) => { success: true }>()),
});
