import type { ReactNode } from "react";
import { createStore, type StoreApi } from "zustand/vanilla";

export interface ToastOptions {
	title?: string;
	description?: string;
	/** What a program or server said, folded below a description in plain words. */
	detail?: string;
	/** The part of the description that is typed into a terminal: it stands below, to be copied. */
	command?: string;
	variant?: "default" | "destructive" | "success";
	/** Milliseconds; 0 keeps it until it is dismissed. */
	duration?: number;
	/** So many milliseconds the description can be read, where the rest stays longer. */
	readableMs?: number;
	/** One button, drawn at the right. It may close the toast. */
	action?: ReactNode | ((close: () => void) => ReactNode);
	/** Takes back what it tells of: by a button, or by the key that takes back typed words, where no text has the focus. */
	onUndo?: () => void;
	/** What its button offered is over, and nobody has taken it. */
	onGone?: () => void;
	/** Whoever shows it has kept it for later, with more than its words. */
	isRecorded?: boolean;
}
export interface ToastEntry extends ToastOptions {
	id: string;
	createdAt: number;
	duration: number;
	isExiting: boolean;
}
export interface ToastState {
	entries: ToastEntry[];
	toast(options: ToastOptions): string;
	/** Without an id the newest one leaves. */
	dismiss(id?: string): void;
	/** Once. Without an id it is the newest that can be taken back; false when there is none. */
	undo(id?: string): boolean;
	/** The pointer or the keyboard rests on a toast, or leaves it. */
	pause(id: string): void;
	resume(id: string): void;
	stopTimers(): void;
}
export type ToastStore = StoreApi<ToastState>;

export const EXIT_MS = 200;
const MIN_REST_MS = 500;

/** Nobody needs to read the same words twice at once. A button may stand for something else each time. */
const isRepeated = (one: ToastOptions, other: ToastOptions): boolean =>
	!(one.action || one.onUndo) &&
	!(other.action || other.onUndo) &&
	one.title === other.title &&
	one.description === other.description &&
	one.variant === other.variant;

/** `recordError` keeps what an error toast said, so that it can be read later; `tell` says each one aloud. */
export function createToastStore(
	recordError: (title: string, description: string) => void,
	tell?: (title?: string, description?: string) => void,
): ToastStore {
	const timers = new Map<string, ReturnType<typeof setTimeout>>();
	const pausedAt = new Map<string, number>();

	return createStore<ToastState>((set, get) => {
		const stopTimer = (id: string) => {
			clearTimeout(timers.get(id));
			timers.delete(id);
		};
		const startTimer = (id: string, delay: number, act: () => void) => {
			stopTimer(id);
			timers.set(id, setTimeout(act, delay));
		};
		const find = (id: string) => get().entries.find((entry) => entry.id === id);
		const remove = (id: string) => {
			stopTimer(id);
			pausedAt.delete(id);
			find(id)?.onGone?.();
			set(({ entries }) => ({ entries: entries.filter((entry) => entry.id !== id) }));
		};
		const leave = (id: string) => {
			if (!find(id) || find(id)?.isExiting) return;
			set(({ entries }) => ({
				entries: entries.map((entry) => (entry.id === id ? { ...entry, isExiting: true } : entry)),
			}));
			startTimer(id, EXIT_MS, () => remove(id));
		};
		return {
			entries: [],
			toast: (options) => {
				const id = Math.random().toString(36).slice(2, 11);
				const isError = options.variant === "destructive";
				const duration = options.duration ?? (isError ? 6000 : 3500);
				const entry = { ...options, id, duration, createdAt: Date.now(), isExiting: false };
				for (const other of get().entries) if (isRepeated(other, entry)) remove(other.id);
				set(({ entries }) => ({ entries: [...entries, entry] }));
				tell?.(options.title, options.description);
				if (isError && !options.isRecorded) recordError(options.title || "Error", options.description ?? "");
				if (duration > 0) startTimer(id, duration, () => leave(id));
				return id;
			},
			dismiss: (id = get().entries.at(-1)?.id) => {
				if (id) leave(id);
			},
			undo: (id) => {
				const entry = get().entries.findLast(
					(one) => one.onUndo && !one.isExiting && (id === undefined || one.id === id),
				);
				if (!entry) return false;
				set(({ entries }) => ({
					entries: entries.map((one) => (one === entry ? { ...one, onGone: undefined } : one)),
				}));
				leave(entry.id);
				entry.onUndo?.();
				return true;
			},
			pause: (id) => {
				if (find(id)?.isExiting || pausedAt.has(id)) return;
				stopTimer(id);
				pausedAt.set(id, Date.now());
			},
			resume: (id) => {
				const entry = find(id);
				const noted = pausedAt.get(id);
				if (!entry || entry.isExiting || noted === undefined || entry.duration <= 0) return;
				pausedAt.delete(id);
				const rest = Math.max(entry.duration - (noted - entry.createdAt), MIN_REST_MS);
				startTimer(id, rest, () => leave(id));
			},
			stopTimers: () => {
				for (const id of timers.keys()) stopTimer(id);
			},
		};
	});
}
