import { useEffect } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import {
	applyAutoBrewStatus,
	drainActionErrorEvents,
	useActionProcessingStore,
} from "#renderer/brews/brews.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { getModelErrorGuidance } from "#utils/reasoning/modelErrorGuidance.ts";
import { brewNotice } from "./workNotices.ts";

/** Whoever wants no language model hears once that summaries need one, not after each dictation. */
let isModelMissingTold = false;

/** Draws nothing; follows the summaries that come by themselves, and says when any has failed. */
export function BackgroundActionToastListener() {
	const { toast } = useToast();
	const failures = useStore(useActionProcessingStore, ({ errorEvents }) => errorEvents.length);
	useEffect(
		() =>
			bridge.onAutoBrewStatus((brew) => {
				const isModelMissing =
					brew.status === "error" && getModelErrorGuidance({ message: brew.message })?.kind === "noModel";
				applyAutoBrewStatus(isModelMissing && isModelMissingTold ? { ...brew, status: "idle" } : brew);
				isModelMissingTold ||= isModelMissing;
			}),
		[],
	);
	useEffect(() => {
		if (failures === 0) return;
		for (const failure of drainActionErrorEvents()) {
			const notice = brewNotice({ status: "error", ...failure });
			if (notice) toast(notice);
		}
	}, [failures, toast]);
	return null;
}
