import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { TranscriptionGroup, TranscriptionItem } from "#types/store.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

const PAGE = 50;

interface HistoryState {
	/** Newest first, as the groups. */
	transcriptions: TranscriptionItem[];
	groups: TranscriptionGroup[];
}
type HistoryBridge = Pick<
	AppBridge,
	| "getTranscriptions"
	| "onTranscriptionAdded"
	| "onTranscriptionUpdated"
	| "onTranscriptionDeleted"
	| "onTranscriptionsDeleted"
	| "onTranscriptionsCleared"
	| "getTranscriptionGroups"
	| "onTranscriptionGroupCreated"
	| "onTranscriptionGroupUpdated"
	| "onTranscriptionGroupClosed"
	| "onTranscriptionGroupDeleted"
>;

const without = <T extends { id: number }>(list: T[], ids: number[]): T[] =>
	list.filter(({ id }) => !ids.includes(id));
/** What isn't listed stays out. An event's row lacks what only reads count, so that is kept. */
const replace = <T extends { id: number }>(list: T[], row: T): T[] =>
	list.map((listed) => (listed.id === row.id ? { ...listed, ...row } : listed));

/** The latest recordings and their groups, as the main process tells of them. */
export function createHistory(main: HistoryBridge) {
	const store = createStore<HistoryState>(() => ({ transcriptions: [], groups: [] }));
	const items = (change: (list: TranscriptionItem[]) => TranscriptionItem[]) =>
		store.setState(({ transcriptions }) => ({ transcriptions: change(transcriptions) }));
	const groups = (change: (list: TranscriptionGroup[]) => TranscriptionGroup[]) =>
		store.setState((state) => ({ groups: change(state.groups) }));
	const replaceGroup = (group: TranscriptionGroup) => groups((list) => replace(list, group));

	const listen = () => {
		return joinStops([
			main.onTranscriptionAdded((item) =>
				items((list) => [item, ...without(list, [item.id])].slice(0, PAGE)),
			),
			main.onTranscriptionUpdated((item) => items((list) => replace(list, item))),
			main.onTranscriptionDeleted(({ id }) => items((list) => without(list, [id]))),
			main.onTranscriptionsDeleted(({ ids }) => items((list) => without(list, ids))),
			main.onTranscriptionsCleared(() => items(() => [])),
			main.onTranscriptionGroupCreated((group) =>
				groups((list) => [group, ...without(list, [group.id]).map(ended)]),
			),
			main.onTranscriptionGroupUpdated(replaceGroup),
			main.onTranscriptionGroupClosed(replaceGroup),
			main.onTranscriptionGroupDeleted(({ id }) => groups((list) => without(list, [id]))),
		]);
	};
	/** Rejects when the recordings can't be read; groups that can't are only missing. */
	const load = async () => {
		const transcriptions = await main.getTranscriptions(PAGE);
		store.setState({ transcriptions });
		try {
			store.setState({ groups: await main.getTranscriptionGroups(PAGE) });
		} catch (error) {
			logger.error("Failed to initialize groups", error);
		}
	};
	return { store, listen, load };
}

/** One group is active at a time: a new one ends the one before, and no event tells of that. */
const ended = (group: TranscriptionGroup): TranscriptionGroup =>
	group.status === "active" ? { ...group, status: "completed" } : group;
