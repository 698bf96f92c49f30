import type { Pages } from "#helpers/windows/pages.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import { NOTE_PICKER_SIZE } from "#helpers/windows/windowConfig.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import { KeptWindow } from "./keptWindow.ts";

const GAP_PX = 12;

export type NotePicker = ReturnType<typeof notePicker>;

/** The list above the overlay in which the user picks the note that dictation goes into. */
export const notePicker = (ctx: WindowsContext, pages: Pages) => {
	const picker = new KeptWindow(ctx, pages, "notePickerWindow");
	return {
		async showNotePickerWindow(words = "", transcriptionId?: number | null): Promise<void> {
			const create = () => ctx.shell.windows.create(ctx.config.NOTE_PICKER_WINDOW_CONFIG);
			const window = await picker.ensure({ "note-picker": "true" }, create);
			if (!window) return;
			picker.placeAboveOverlay(NOTE_PICKER_SIZE, GAP_PX, { staysPut: true });
			if (words)
				window.showWithoutFocus(); // they come late, and their owner may type elsewhere by now
			else {
				window.show();
				window.focus();
			}
			ctx.config.setupAlwaysOnTop(window);
			sendEvent(window.page, "note-picker-opened", { words, transcriptionId });
		},
		hideNotePickerWindow: (): void => picker.hide(),
		isNotePickerVisible: (): boolean => picker.live?.isVisible ?? false,
	};
};
