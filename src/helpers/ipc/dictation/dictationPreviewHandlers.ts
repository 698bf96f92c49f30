import type { smallWindows } from "#bridge/contract/smallWindows.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { DictationPreview } from "#helpers/speech/dictationPreview.ts";

const done = { success: true } as const;

export const dictationPreviewHandlers = ({ dictationPreview }: { dictationPreview: DictationPreview }) =>
	({
		startDictationPreview: (options) => {
			dictationPreview.start(options);
			return done;
		},
		sendDictationPreviewAudio: (frame) => dictationPreview.hear(frame),
		stopDictationPreview: async (options) => {
			dictationPreview.stop(options);
			return done;
		},
		completeDictationPreview: ({ text }) => {
			dictationPreview.complete(text);
			return done;
		},
		dismissDictationPreview: () => {
			dictationPreview.hide();
			return done;
		},
		hideDictationPreview: () => {
			dictationPreview.hide();
			return done;
		},
		resizeTranscriptionPreviewWindow: (width, height) => dictationPreview.resize(width, height),
	}) satisfies Partial<HandlersOf<typeof smallWindows>>;
