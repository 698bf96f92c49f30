import { useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { TranscriptionItem } from "#types/store.ts";

export type TranscriptionSelection = ReturnType<typeof useTranscriptionSelection>;

/** Recordings chosen among those listed, and what is done with all of them. The list follows by the events of its rows. */
export function useTranscriptionSelection(list: readonly Pick<TranscriptionItem, "id" | "is_invalid">[]) {
	const [chosenIds, choose] = useState<ReadonlySet<number>>(new Set());
	const byId = new Map(list.map((recording) => [recording.id, recording]));
	/** In the order of their choice. What isn't listed any more was deleted elsewhere, or nobody sees it. */
	const selected = [...chosenIds].flatMap((id) => byId.get(id) ?? []);
	const selectedIds = new Set(selected.map(({ id }) => id));
	const clear = () => choose(new Set());
	/** Rejects when it fails, and the selection stays. */
	const run = async (act: (ids: number[]) => Promise<unknown>): Promise<void> => {
		if (selectedIds.size === 0) return;
		await act([...selectedIds]);
		clear();
	};
	return {
		selectedIds,
		count: selectedIds.size,
		isSelected: (id: number) => selectedIds.has(id),
		toggle: (id: number) =>
			choose((before) => {
				const next = new Set(before);
				if (!next.delete(id)) next.add(id);
				return next;
			}),
		clear,
		deleteSelected: () => run((ids) => bridge.deleteTranscriptions(ids)),
		/** Null takes them out of every group. */
		assignToGroup: (groupId: number | null) => run((ids) => bridge.assignTranscriptionsToGroup(ids, groupId)),
		markInvalid: (isInvalid: boolean) => run((ids) => bridge.markTranscriptionsInvalid(ids, isInvalid)),
		hasSelectedInvalid: selected.some(({ is_invalid }) => is_invalid === 1),
		hasSelectedValid: selected.some(({ is_invalid }) => is_invalid !== 1),
	};
}
