import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

const KEY = "app-notifications";
const LIFETIME_MS = 24 * 60 * 60 * 1000;
const MOST = 50;
/** Until then another window may add one to a list that still lacks this one. */
const ARRIVING_MS = 2000;

export interface InAppNotification {
	id: string;
	timestamp: number;
	type: "info" | "error";
	title: string;
	description: string;
	/** Words to be copied, of which the description may show only the beginning. */
	text?: string;
	/** A recording that can be tried again. */
	transcriptionId?: number;
	/** They entered the dictionary by a correction, and can be taken out of it. */
	learned?: string[];
	/** It names this note, and goes with it. */
	noteId?: number;
}
interface NotificationState {
	/** Newest first. */
	notifications: InAppNotification[];
	unreadCount: number;
}

export function createNotificationStore(now: () => number = Date.now) {
	const isFresh = ({ timestamp }: InAppNotification) => now() - timestamp < LIFETIME_MS;
	const read = (): InAppNotification[] => {
		try {
			const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? "[]");
			return Array.isArray(stored) ? (stored as InAppNotification[]).filter(isFresh) : [];
		} catch {
			return []; // damaged: the history begins anew
		}
	};
	const store = createStore<NotificationState>(() => ({ notifications: read(), unreadCount: 0 }));
	const { getState, setState } = store;
	const isArriving = ({ timestamp }: InAppNotification) => now() - timestamp < ARRIVING_MS;
	/** What another window has written, as the overlay does with every failed dictation. */
	addEventListener("storage", ({ key }) => {
		if (key !== KEY) return;
		const { notifications: known, unreadCount } = getState();
		const lacks = (list: InAppNotification[]) => (entry: InAppNotification) =>
			!list.some(({ id }) => id === entry.id);
		const stored = read();
		const news = stored.filter(lacks(known));
		// Without news it has dismissed some
		const lost = news.length > 0 ? known.filter(isArriving).filter(lacks(stored)) : [];
		const { notifications } = lost.length > 0 ? keep([...lost, ...stored]) : { notifications: stored };
		setState({ notifications, unreadCount: unreadCount + news.length });
	});
	const keep = (notifications: InAppNotification[]) => {
		try {
			localStorage.setItem(KEY, JSON.stringify(notifications));
		} catch {
			// The storage is full: this window still has them, and what they tell of must go on.
		}
		return { notifications };
	};
	// Old ones may hold somebody's words, and nobody sees them any more. Without need it would undo what others write just now
	const stored = localStorage.getItem(KEY);
	const { notifications: fresh } = store.getState();
	if (stored && stored !== JSON.stringify(fresh)) keep(fresh);
	const forget = (isGone: (entry: InAppNotification) => boolean) => {
		const notifications = read();
		const others = notifications.filter((entry) => !isGone(entry));
		if (others.length < notifications.length) setState(keep(others));
	};
	return {
		store,
		addNotification: (entry: Omit<InAppNotification, "id" | "timestamp">) => {
			const id = `notif-${now()}-${Math.random().toString(36).slice(2, 7)}`;
			// Read again: other windows write to the same list.
			const notifications = [{ ...entry, id, timestamp: now() }, ...read()].slice(0, MOST);
			setState({ ...keep(notifications), unreadCount: getState().unreadCount + 1 });
			return id;
		},
		dismissNotification: (id: string) => setState(keep(read().filter((entry) => entry.id !== id))),
		forgetNote: (noteId: number) => forget((entry) => entry.noteId === noteId),
		/** No sound is left that could be tried again, nor are the words of dictations. */
		forgetSpoken: () => forget(({ text, transcriptionId }) => (text ?? transcriptionId) !== undefined),
		markAllRead: () => setState({ notifications: read(), unreadCount: 0 }),
		clearAll: () => setState({ ...keep([]), unreadCount: 0 }),
	};
}

const notices = createNotificationStore();
export const { addNotification, dismissNotification, forgetNote, forgetSpoken, markAllRead, clearAll } =
	notices;
export const useNotifications = (): NotificationState => useStore(notices.store);
