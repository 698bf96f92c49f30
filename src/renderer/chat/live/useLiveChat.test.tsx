// @vitest-environment happy-dom
import { act, useState } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { ChatAttachment } from "#types/chat.ts";
import type { LiveCallSession, LiveCallSnapshot } from "#types/liveCall.ts";
import type { NoteItem } from "#types/store.ts";

// React warns about act() unless this flag is set.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * Session "first" with note 4, still running, unless a test overrides a part of it.
 */
const call = (revision: number, meta: Partial<LiveCallSession>): LiveCallSnapshot => ({
	revision,
	meta: { active: true, sessionId: "first", noteId: 4, startedAt: 0, ...meta } as LiveCallSession,
	segments: [],
});

/** A chat window in which nothing has been asked, beside a running call. */
async function openWindow(openRequest = 0) {
	// Does nothing until the subscription below puts the real callback in its place.
	let tell: Parameters<AppBridge["onLiveCallUpdated"]>[0] = () => {};
	let snapshot = call(1, {});
	const value = standInBridge({
		liveCallGetSnapshot: async () => ({ success: true, snapshot }),
		liveCallWatch: async () => ({ success: true, snapshot }),
		getNote: async () => ({ id: 4, title: "Team call" }) as NoteItem,
		onLiveCallUpdated: (callback) => {
			tell = callback;
			return () => {};
		},
	});
	// Drops the modules that an earlier test has loaded, so that the import below evaluates them
	// again, with the new bridge already in place.
	vi.resetModules();
	Object.defineProperty(window, "appBridge", { value, configurable: true });
	const { useLiveChat } = await import("./useLiveChat.ts");
	const putDraft = vi.fn<(text: string) => void>();
	let seen: ReturnType<typeof useLiveChat> & { attachments: ChatAttachment[]; detach(): void };
	// Holds the attachments as a chat window does, since the hook only reads them and calls the
	// setter. Each render leaves its newest result in seen.
	const Probe = () => {
		const [attachments, setAttachments] = useState<ChatAttachment[]>([]);
		const needs = { isCompact: true, isFresh: true, openRequest, screen: { current: null }, putDraft };
		const live = useLiveChat({ ...needs, attachments, setAttachments });
		seen = { ...live, attachments, detach: () => setAttachments([]) };
		return null;
	};
	await act(async () => createRoot(document.createElement("div")).render(<Probe />));
	return {
		// A function, because seen is replaced at each render and a result taken once would go
		// stale.
		now: () => seen,
		change: (meta: Partial<LiveCallSession>) =>
			act(async () => {
				// Replaced before it is told, so that the pushed update and a read through the
				// bridge agree; the revision goes up by one.
				snapshot = call(snapshot.revision + 1, meta);
				tell(snapshot);
			}),
		putDraft,
	};
}
const live = { noteId: 4, title: "Team call", part: "live" };

test("a new chat in its own window reads a running call, until it is told not to", async () => {
	const { now, change } = await openWindow();
	const unasked = { ...live, isUnasked: true };
	expect(now().attachments).toEqual([unasked]);
	await act(async () => now().detach());
	// Only a detail of the same session changes, so what was taken off has to stay off.
	await change({ lagSeconds: 5 });
	expect(now().attachments).toEqual([]);
	// Another session id counts as a new call, for which the refusal no longer holds.
	await change({ sessionId: "second" });
	expect(now().attachments).toEqual([unasked]);
	// When the call ends, the attachment turns from the live part into the transcript and stays
	// unasked.
	await change({ sessionId: "second", active: false });
	expect(now().attachments).toEqual([{ ...unasked, part: "transcript" }]);
});

test("a line of the call becomes the beginning of a question", async () => {
	// 7 differs from the 0 that the hook starts with, so it counts as a request.
	const { now, putDraft } = await openWindow(7);
	expect([now().isVisible, now().isExpanded]).toEqual([true, true]); // asked for before the call was known
	await act(async () => now().askAboutLine(62, "The tiles?"));
	// Here t answers with the bare key, without the time and the quote.
	expect(putDraft).toHaveBeenCalledWith("chat.live.line.askQuote");
	expect(now().isExpanded).toBe(false);
	// Asking by hand takes the place of the unasked attachment: there is still one, now without
	// the mark.
	expect(now().attachments).toEqual([live]);
});
