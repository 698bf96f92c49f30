import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";

type Counts = Readonly<Record<number, number>>;

/** How many summaries of each note nobody has looked at; notes without any are missing. */
export function createUnreadBrewCounts(main: Pick<AppBridge, "getUnreadBrewCounts" | "markBrewsSeen">) {
	const store = createStore<{ counts: Counts }>(() => ({ counts: {} }));
	let refresh: Promise<void> | null = null;
	let isAskedAgain = false;

	const run = async () => {
		do {
			isAskedAgain = false;
			store.setState({ counts: await main.getUnreadBrewCounts() });
		} while (isAskedAgain);
	};
	/** However often it is asked for while it runs, it runs just once more. */
	function refreshUnreadBrewCounts(): Promise<void> {
		isAskedAgain = true;
		refresh ??= run()
			.catch(() => {}) // the last counts stay
			.finally(() => {
				refresh = null;
			});
		return refresh;
	}
	async function markNoteBrewsSeen(noteId: number): Promise<void> {
		const { [noteId]: unread, ...counts } = store.getState().counts;
		if (unread) store.setState({ counts });
		await main.markBrewsSeen(noteId).catch(() => {}); // the refresh shows what holds
		await refreshUnreadBrewCounts();
	}
	return { store, refreshUnreadBrewCounts, markNoteBrewsSeen };
}

// One for each window.
const unread = createUnreadBrewCounts(bridge);
export const { refreshUnreadBrewCounts, markNoteBrewsSeen } = unread;
export const useUnreadBrewCount = (noteId: number | null): number =>
	useStore(unread.store, ({ counts }) => (noteId === null ? 0 : (counts[noteId] ?? 0)));
