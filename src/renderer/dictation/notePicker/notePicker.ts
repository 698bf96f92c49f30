import { createStore, type StoreApi } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

const RECENT_NOTES = 20;
const MAX_FOUND = 15;
const SEARCH_DELAY_MS = 250;

export interface PickerNote {
	id: number;
	title: string;
}
export interface NotePickerState {
	recent: PickerNote[];
	query: string;
	/** Null while nothing is searched for: the recent notes show. */
	found: PickerNote[] | null;
	isSearching: boolean;
	newTitle: string;
	isCreating: boolean;
	loadRecent(): Promise<void>;
	/** Until the answer is called, deleted notes leave the lists. */
	follow(): () => void;
	search(query: string): void;
	setNewTitle(title: string): void;
	/** Answers the new note, or null when there is none. */
	create(): Promise<PickerNote | null>;
	stop(): void;
}
type PickerBridge = Pick<AppBridge, "getRecentNotesForPicker" | "searchNotes" | "saveNote" | "onNoteDeleted">;

export const createNotePicker = (bridge: PickerBridge): StoreApi<NotePickerState> => {
	let timer: ReturnType<typeof setTimeout> | undefined;
	let latest = 0;
	const orNone = async (request: Promise<PickerNote[]> | undefined): Promise<PickerNote[]> => {
		try {
			return (await request) ?? [];
		} catch (error) {
			logger.warn("Notes could not be listed", { error: errorMessage(error) }, "notes");
			return [];
		}
	};
	return createStore((set, get) => ({
		recent: [],
		query: "",
		found: null,
		isSearching: false,
		newTitle: "",
		isCreating: false,
		loadRecent: async () => set({ recent: await orNone(bridge.getRecentNotesForPicker(RECENT_NOTES)) }),
		follow: () =>
			bridge.onNoteDeleted((deleted) => {
				const without = (notes: PickerNote[]) => notes.filter(({ id }) => id !== deleted.id);
				set(({ recent, found }) => ({ recent: without(recent), found: found && without(found) }));
			}),
		search: (query) => {
			clearTimeout(timer);
			const request = ++latest; // an answer to an older text is worth nothing any more
			set({ query });
			const wanted = query.trim();
			if (!wanted) {
				set({ found: null, isSearching: false });
				return;
			}
			const ask = async () => {
				set({ isSearching: true });
				const found = await orNone(bridge.searchNotes(wanted, MAX_FOUND));
				if (request === latest) set({ found, isSearching: false });
			};
			timer = setTimeout(() => void ask(), SEARCH_DELAY_MS);
		},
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
		stop: () => {
			clearTimeout(timer);
			latest++;
		},
	}));
};
