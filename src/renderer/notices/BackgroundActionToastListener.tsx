import { useEffect } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import type { BrewErrorEvent } from "#renderer/brews/brewQueue.ts";
import {
	applyAutoBrewStatus,
	drainActionErrorEvents,
	useActionProcessingStore,
} from "#renderer/brews/brews.ts";
import { languageModelSkip } from "#renderer/catalogue/modelGate.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { getModelErrorGuidance, type ModelErrorKind } from "#utils/reasoning/modelErrorGuidance.ts";
import { addNotification, forgetNote } from "./notificationStore.ts";
import { brewNotice } from "./workNotices.ts";

/** These keep every summary from being made: who dictates all day hears of each once, not after each dictation. */
const LASTING: ModelErrorKind[] = ["noModel", "modelNotDownloaded", "localEngineMissing"];
let lastTold: ModelErrorKind | undefined;

/** Draws nothing; follows the summaries that come by themselves, and says when any has failed. */
export function BackgroundActionToastListener() {
	const { toast } = useToast();
	const failures = useStore(useActionProcessingStore, ({ errorEvents }) => errorEvents.length);
	useEffect(
		() =>
			bridge.onAutoBrewStatus((brew) => {
				const { status, message } = brew;
				const kind = status === "error" ? getModelErrorGuidance({ message })?.kind : undefined;
				const isKnown = kind !== undefined && kind === lastTold && LASTING.includes(kind);
				// Whoever does without a model has asked for no summary
				const isUnwanted = kind === "noModel" && languageModelSkip.isSet();
				applyAutoBrewStatus(isKnown || isUnwanted ? { ...brew, status: "idle" } : brew);
				if (!isUnwanted && (kind || status === "success")) lastTold = kind;
			}),
		[],
	);
	useEffect(() => bridge.onNoteDeleted(({ id }) => forgetNote(id)), []);
	useEffect(() => {
		if (failures === 0) return;
		const tell = async (failure: BrewErrorEvent) => {
			const note = await bridge.getNote(failure.noteId).catch(() => null); // it fails without a name, too
			const notice = brewNotice({ status: "error", ...failure, noteTitle: note?.title });
			if (!notice) return;
			const { title = "", description = "" } = notice;
			addNotification({ type: "error", title, description, noteId: failure.noteId });
			toast({ ...notice, isRecorded: true });
		};
		for (const failure of drainActionErrorEvents()) void tell(failure);
	}, [failures, toast]);
	return null;
}
