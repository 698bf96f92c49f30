import type { Pages } from "#helpers/windows/pages.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import {
	TRANSCRIPTION_PREVIEW_SIZE,
	TRANSCRIPTION_PREVIEW_SIZE_LIMITS,
} from "#helpers/windows/windowConfig.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { Result } from "#types/result.ts";
import type { Rect, ShellWindow } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { clampSize, isSameRect, placeAbove } from "#utils/windows/placement.ts";
import { KeptWindow } from "./keptWindow.ts";

const GAP_PX = 8;
const FADE_MS = 200;

export type TranscriptionPreview = ReturnType<typeof transcriptionPreview>;

/** Shows the words of a dictation above the overlay while they are recognised. */
export const transcriptionPreview = (ctx: WindowsContext, pages: Pages) => {
	const { shell, config, manager, log } = ctx;
	const preview = new KeptWindow(ctx, pages, "transcriptionPreviewWindow");
	/** On first use the page loads while words arrive already; they wait, so that it hears them in order. */
	let shown: Promise<void> = Promise.resolve();
	const afterShow = (act: (window: ShellWindow) => void) =>
		inBackground(
			log,
			"The transcription preview",
			shown.then(() => preview.live && act(preview.live)),
		);

	const appear = (window: ShellWindow) => {
		window.showWithoutFocus();
		config.setupAlwaysOnTop(window);
	};
	const show = async (text: string) => {
		const create = () => shell.windows.create(config.TRANSCRIPTION_PREVIEW_CONFIG);
		const window = await preview.ensure({ "transcription-preview": "true" }, create);
		if (!window) return;
		preview.placeAboveOverlay(TRANSCRIPTION_PREVIEW_SIZE, GAP_PX);
		sendEvent(window.page, "preview-text", text);
		appear(window);
	};

	return {
		showTranscriptionPreview(text: string): Promise<void> {
			const showing = show(text);
			shown = showing.catch(() => {}); // the caller hears of it
			return showing;
		},
		appendTranscriptionPreview(text: string): void {
			afterShow(({ page }) => sendEvent(page, "preview-append", text));
		},
		/** `showCleanup`: the text is still being polished. */
		holdTranscriptionPreview({ showCleanup }: { showCleanup?: boolean } = {}): void {
			afterShow(({ page }) => sendEvent(page, "preview-hold", { showCleanup: Boolean(showCleanup) }));
		},
		completeTranscriptionPreview(text: string): void {
			preview.isWanted = true;
			afterShow((window) => {
				sendEvent(window.page, "preview-result", { text });
				appear(window);
			});
		},
		hideTranscriptionPreview(): void {
			preview.isWanted = false;
			afterShow((window) => {
				sendEvent(window.page, "preview-hide");
				setTimeout(() => {
					if (!preview.isWanted) window.hide(); // else the next dictation has begun
				}, FADE_MS);
			});
		},
		resizeTranscriptionPreview(width: number, height: number): Result<{ bounds: Rect }> {
			const window = preview.live;
			if (!window) return { success: false, error: "Preview window not available" };
			const size = clampSize({ width, height }, TRANSCRIPTION_PREVIEW_SIZE_LIMITS);
			if (!size) return { success: false, error: "Not a size" };
			const anchor = manager.mainWindow?.bounds ?? window.bounds;
			const bounds = placeAbove(anchor, size, GAP_PX, shell.screen.nearest(anchor).workArea);
			if (!isSameRect(bounds, window.bounds)) window.setBounds(bounds);
			return { success: true, bounds };
		},
	};
};
