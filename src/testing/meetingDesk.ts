/*
 * Offers the steps of somebody who records in the control panel, as functions over a running desk.
 * Most of them poll, because the page and the database follow a step only after a while. openNote
 * comes first, since the bar belongs to the note in view.
 */
import type { TranscriptSegment } from "#types/transcript.ts";
import type { DictationDesk } from "./dictationDesk.ts";
import { until } from "./testDesktop.ts";

/** Records into notes as a person does, in the control panel. */
export function openMeetingDesk(desk: DictationDesk) {
	const panel = <T>(expression: string) => desk.app.page<T>("controlPanelWindow", expression);
	// JSON.stringify turns the text into a literal for the page, so quotes in a title don't break
	// the expression.
	const shows = (text: string) =>
		until(
			() => panel(`document.querySelector(".capture")?.textContent.includes(${JSON.stringify(text)})`),
			`"${text}" in the bar for recordings`,
		);
	const lines = (noteId: number) =>
		desk.app.main<TranscriptSegment[], [number]>(
			({ made }, id) => JSON.parse(made.databaseManager.getNote(id)?.transcript || "[]"),
			noteId,
		);
	return {
		panel,
		shows,
		lines,
		/** The computer's sound may be recorded, whenever that is asked. */
		agree: () =>
			desk.app.main(({ shell: { dialogs } }) => {
				// Answers with the button that doesn't cancel: 1 if cancelling is 0, else 0.
				dialogs.message = async ({ cancelId }) => (cancelId === 0 ? 1 : 0);
			}),
		/** A new note. */
		async openNote(title: string): Promise<number> {
			const id = await desk.app.main(async ({ made }, name) => {
				const { note } = made.databaseManager.saveNote(name, "");
				// The window must be there before the message that opens the note in it.
				await made.windowManager.createControlPanelWindow();
				made.windowManager.sendToControlPanel("navigate-to-note", { noteId: note.id, folderId: null });
				return note.id;
			}, title);
			await shows(title);
			return id;
		},
		/** Starts a recording, or stops it. */
		pressBar: () =>
			until(
				() => panel("document.querySelector('.capture .record button').click() === undefined"),
				"a button in the bar for recordings",
			),
		pressHotkey: () => desk.app.desktop.run("xdotool", "key", "ctrl+shift+r"),
		async isRecording() {
			await shows("Stop");
			await until(desk.microphone.isOpen, "an open microphone");
		},
		async words(noteId: number): Promise<TranscriptSegment[]> {
			// Returns at the first line, so more may follow.
			await until(async () => (await lines(noteId)).length > 0, "words in the note");
			return lines(noteId);
		},
	};
}
