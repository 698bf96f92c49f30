import { useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { TranscriptionItem } from "#types/store.ts";

export type TranscriptionSelection = ReturnType<typeof useTranscriptionSelection>;

/** Recordings chosen among those listed, and what is done with all of them. The list follows by the events of its rows. */
export function useTranscriptionSelection(list: readonly Pick<TranscriptionItem, "id" | "is_invalid">[]) {
	const [selectedIds, setSelectedIds] = useState<ReadonlySet<number>>(new Set());
	const clear = () => setSelectedIds(new Set());
	/** Rejects when it fails, and the selection stays. */
	const run = async (act: (ids: number[]) => Promise<unknown>): Promise<void> => {
		if (selectedIds.size === 0) return;
		await act([...selectedIds]);
		clear();
	};
	const selected = list.filter(({ id }) => selectedIds.has(id));
	return {
		selectedIds,
		count: selectedIds.size,
		isSelected: (id: number) => selectedIds.has(id),
		toggle: (id: number) =>
			setSelectedIds((before) => {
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
