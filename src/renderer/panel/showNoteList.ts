import { bridge } from "#renderer/app/bridge.ts";
import { setActiveNoteId } from "#renderer/notes/notesStore.ts";
import { isNarrowWindow, WIDE_PX, whenWide } from "#renderer/windows/useIsNarrowWindow.ts";

/**
 * In a narrow window the note has all the room. Beside a call, the window gets back its size from before; a page that is
 * only magnified, or on a small screen, would stay narrow, so there the note makes way.
 */
export async function showNoteList(): Promise<void> {
	if (!isNarrowWindow()) return;
	if (outerWidth >= WIDE_PX || screen.availWidth < WIDE_PX) return setActiveNoteId(null);
	await bridge.restoreFromMeetingMode();
	await whenWide();
}
