import { useEffect } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { brewNotice } from "./workNotices.ts";

/** Draws nothing; says when a summary that was made on its own has failed. */
export function BackgroundActionToastListener() {
	const { toast } = useToast();
	useEffect(
		() =>
			bridge.onAutoBrewStatus((brew) => {
				const notice = brew.noteId && brewNotice(brew);
				if (notice) toast(notice);
			}),
		[toast],
	);
	return null;
}
