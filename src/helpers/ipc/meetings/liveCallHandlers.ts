/*
 * Answers the windows' requests about the transcript of a running call. A page that starts to
 * watch gets a snapshot at once, and from then on the show, hide, minimize and restore events of
 * its window decide whether the transcriber counts it as watching. The map of followed pages is
 * shared by watch and unwatch, and keeps a repeated watch from adding the listeners twice. With
 * the feature off, snapshot, watch and catch-up give one and the same refusal, while unwatch and
 * the interval work regardless.
 */
import type { keys } from "#bridge/contract/keys.ts";
import type { liveCall } from "#bridge/contract/liveCall.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import { LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { LiveCallTranscriber } from "#helpers/meetings/live/liveCallTranscriber.ts";
import { onPageGone } from "#helpers/windows/onPageGone.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { LiveCallRefusal } from "#types/liveCall.ts";
import type { Remover, ShellPage, ShellWindows } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { clampLiveTranscriptInterval } from "#utils/settings/clampLiveTranscriptInterval.ts";

interface LiveCallHandlersNeeds {
	liveCallTranscriber: LiveCallTranscriber;
	windowManager: Pick<WindowManager, "noteLiveCallWatcher">;
	windows: Pick<ShellWindows, "of">;
	isLiveCallEnabled?: boolean;
}
const REFUSAL: LiveCallRefusal = {
	success: false,
	code: "FEATURE_DISABLED",
	error: "Live call is not enabled",
};

/** The transcript of the running call, for every window that shows it. */
export const liveCallHandlers = (hub: LiveCallHandlersNeeds) => {
	const { liveCallTranscriber: call, windowManager, isLiveCallEnabled = LIVE_CALL_CHAT_ENABLED } = hub;
	const watching = new Map<ShellPage, Remover>();
	/** Each pass costs time or money: nobody watches in a window that can't be seen. */
	const follow = (page: ShellPage): Remover => {
		const window = hub.windows.of(page);
		const look = () => {
			// A page without a window ends in the else branch too, because the optional chain
			// yields undefined.
			if (window?.isVisible && !window.isMinimized) call.watch(page.id);
			else call.unwatch(page.id);
		};
		// The events tell only of later changes, so the present state has to be looked at once by
		// hand.
		look();
		const changes = ["show", "hide", "minimize", "restore"] as const;
		return joinStops([
			onPageGone(page, () => unwatch(page)),
			...changes.map((change) => window?.on(change, look)),
		]);
	};
	const unwatch = (page: ShellPage) => {
		// The listeners go first, so that no later show event can register the page again. A page
		// that was never followed has no remover, and the remaining steps run for it all the same.
		watching.get(page)?.();
		watching.delete(page);
		call.unwatch(page.id);
		windowManager.noteLiveCallWatcher(page.id, false);
	};
	return {
		liveCallGetSnapshot: () => (isLiveCallEnabled ? { success: true, snapshot: call.snapshot() } : REFUSAL),
		liveCallWatch: fromPage((page) => {
			if (!isLiveCallEnabled) return REFUSAL;
			if (!watching.has(page)) watching.set(page, follow(page));
			// This is noted even while the window is hidden, unlike call.watch, which waits until
			// it can be seen.
			windowManager.noteLiveCallWatcher(page.id, true);
			return { success: true, snapshot: call.snapshot() };
		}),
		liveCallUnwatch: fromPage((page) => {
			unwatch(page);
			return { success: true };
		}),
		liveCallCatchUp: async () => {
			if (!isLiveCallEnabled) return REFUSAL;
			return attempt(debugLogger, { failure: "Live call catch-up failed", scope: "live-call" }, async () => ({
				success: true as const,
				...(await call.catchUp()),
			}));
		},
		syncLiveTranscriptInterval: (seconds) => {
			// The clamped number goes back to the window, which may differ from the one it sent.
			const intervalSeconds = clampLiveTranscriptInterval(seconds);
			call.setIntervalSeconds(intervalSeconds);
			return { success: true, intervalSeconds };
		},
	} satisfies Partial<HandlersOf<typeof liveCall> & HandlersOf<typeof keys>>;
};
