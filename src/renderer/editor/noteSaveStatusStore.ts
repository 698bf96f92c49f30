import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

interface NoteSaveStatus {
	saving: boolean;
	savedAt: number | null;
	failed: boolean;
}
const nothingSaved: NoteSaveStatus = { saving: false, savedAt: null, failed: false };

/** Whether the open note's last words are stored, for the status bar. */
export const noteSaveStatusStore = createStore<NoteSaveStatus>(() => nothingSaved);

export function setNoteSaving(saving: boolean): void {
	const now = noteSaveStatusStore.getState();
	if (now.saving === saving && !now.failed) return;
	noteSaveStatusStore.setState({ saving, failed: false, ...(!saving && { savedAt: Date.now() }) });
}
/** Since then something was typed that isn't stored yet. */
export const markNoteEdited = (): void => noteSaveStatusStore.setState({ savedAt: null });
export const markNoteSaveFailed = (): void => noteSaveStatusStore.setState({ saving: false, failed: true });
export const resetNoteSaveStatus = (): void => noteSaveStatusStore.setState(nothingSaved);
export const useNoteSaveStatus = (): NoteSaveStatus => useStore(noteSaveStatusStore);
