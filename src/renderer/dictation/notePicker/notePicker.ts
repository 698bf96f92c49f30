import { createStore, type StoreApi } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { createSearch } from "#renderer/ui/createSearch.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

const RECENT_NOTES = 20;
const MAX_FOUND = 15;
const SEARCH_DELAY_MS = 250;

export interface PickerNote {
	id: number;
	title: string;
}
export interface NotePickerState {
	/** Null until they are read. */
	recent: PickerNote[] | null;
	newTitle: string;
	isCreating: boolean;
	loadRecent(): Promise<void>;
	/** Until the answer is called, deleted notes leave the lists. */
	follow(): () => void;
	setNewTitle(title: string): void;
	/** Answers the new note, or null when there is none. */
	create(): Promise<PickerNote | null>;
}
type PickerBridge = Pick<AppBridge, "getRecentNotesForPicker" | "searchNotes" | "saveNote" | "onNoteDeleted">;

/** The notes that can be chosen: the recent ones, and those that are searched for. */
export const createNotePicker = (bridge: PickerBridge) => {
	const search = createSearch<PickerNote>({
		find: (text) => bridge.searchNotes(text.trim(), MAX_FOUND),
		pauseMs: SEARCH_DELAY_MS,
	});
	const picker: StoreApi<NotePickerState> = createStore((set, get) => ({
		recent: null,
		newTitle: "",
		isCreating: false,
		loadRecent: async () => {
			try {
				set({ recent: await bridge.getRecentNotesForPicker(RECENT_NOTES) });
			} catch (error) {
				logger.warn("Notes could not be listed", { error: errorMessage(error) }, "notes");
			}
		},
		follow: () =>
			bridge.onNoteDeleted(({ id }) => {
				set(({ recent }) => ({ recent: recent?.filter((note) => note.id !== id) ?? null }));
				search.getState().follow(id, null);
			}),
		setNewTitle: (newTitle) => set({ newTitle }),
		create: async () => {
			if (get().isCreating) return null;
			set({ isCreating: true });
			try {
				const title = get().newTitle.trim() || i18n.t("dictationNotePicker.newNoteTitle");
				const saved = await bridge.saveNote(title, "", "personal", null, null, null);
				if (!saved?.success) return null;
				set({ newTitle: "" });
				void get().loadRecent();
				return saved.note;
			} catch (error) {
				logger.warn("A note could not be created", { error: errorMessage(error) }, "notes");
				return null; // the title is still there
			} finally {
				set({ isCreating: false });
			}
		},
	}));
	return { picker, search };
};
