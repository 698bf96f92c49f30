import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { TranscriptionGroup, TranscriptionItem } from "#types/store.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

const PAGE = 50;

interface HistoryState {
	/** Newest first, as the groups. */
	transcriptions: TranscriptionItem[];
	groups: TranscriptionGroup[];
	isLoading: boolean;
}
type HistoryBridge = Pick<
	AppBridge,
	| "getTranscriptions"
	| "onTranscriptionAdded"
	| "onTranscriptionUpdated"
	| "onTranscriptionDeleted"
	| "onTranscriptionsDeleted"
	| "onTranscriptionsCleared"
	| "onTranscriptionsInvalidMarked"
	| "onTranscriptionsAssignedToGroup"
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

const change = <T extends { id: number }>(list: T[], ids: number[], values: Partial<T>): T[] =>
	list.map((listed) => (ids.includes(listed.id) ? { ...listed, ...values } : listed));

/** The latest recordings and their groups, as the main process tells of them. */
export function createHistory(main: HistoryBridge) {
	const store = createStore<HistoryState>(() => ({ transcriptions: [], groups: [], isLoading: true }));
	const items = (next: (list: TranscriptionItem[]) => TranscriptionItem[]) =>
		store.setState(({ transcriptions }) => ({ transcriptions: next(transcriptions) }));
	const groups = (next: (list: TranscriptionGroup[]) => TranscriptionGroup[]) =>
		store.setState((state) => ({ groups: next(state.groups) }));
	/** What a window has changed itself. */
	const update = (item: TranscriptionItem) => items((list) => replace(list, item));
	const replaceGroup = (group: TranscriptionGroup) => groups((list) => replace(list, group));

	const listen = () => {
		return joinStops([
			main.onTranscriptionAdded((item) =>
				items((list) => [item, ...without(list, [item.id])].slice(0, PAGE)),
			),
			main.onTranscriptionUpdated(update),
			main.onTranscriptionDeleted(({ id }) => items((list) => without(list, [id]))),
			main.onTranscriptionsDeleted(({ ids }) => items((list) => without(list, ids))),
			main.onTranscriptionsCleared(() => items(() => [])),
			main.onTranscriptionsInvalidMarked(({ ids, invalid }) =>
				items((list) => change(list, ids, { is_invalid: invalid ? 1 : 0 })),
			),
			main.onTranscriptionsAssignedToGroup(({ ids, groupId }) =>
				items((list) => change(list, ids, { group_id: groupId })),
			),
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
		try {
			store.setState({ transcriptions: await main.getTranscriptions(PAGE) });
		} finally {
			store.setState({ isLoading: false });
		}
		try {
			store.setState({ groups: await main.getTranscriptionGroups(PAGE) });
		} catch (error) {
			logger.error("Failed to initialize groups", error);
		}
	};
	return { store, listen, load, update };
}

/** One group is active at a time: a new one ends the one before, and no event tells of that. */
const ended = (group: TranscriptionGroup): TranscriptionGroup =>
	group.status === "active" ? { ...group, status: "completed" } : group;

// One for each window.
export const transcriptionHistory = createHistory(bridge);
