import { useEffect } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { getModelErrorGuidance } from "#utils/reasoning/modelErrorGuidance.ts";
import { brewNotice } from "./workNotices.ts";

/** Whoever wants no language model hears once that summaries need one, not after each dictation. */
let isModelMissingTold = false;

/** Draws nothing; says when a summary that was made on its own has failed. */
export function BackgroundActionToastListener() {
	const { toast } = useToast();
	useEffect(
		() =>
			bridge.onAutoBrewStatus((brew) => {
				const notice = brew.noteId && brewNotice(brew);
				if (!notice) return;
				const isModelMissing = getModelErrorGuidance({ message: brew.message })?.kind === "noModel";
				if (!isModelMissing || !isModelMissingTold) toast(notice);
				isModelMissingTold ||= isModelMissing;
			}),
		[toast],
	);
	return null;
}
