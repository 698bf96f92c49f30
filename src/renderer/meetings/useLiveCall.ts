import { useEffect } from "react";
import { useStore } from "zustand";
import { LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import { bridge } from "#renderer/app/bridge.ts";
import type { LiveCallMeta, LiveCallSession, LiveCallSnapshot } from "#types/liveCall.ts";
import { createLiveCallCopy } from "./liveCallCopy.ts";

const copy = createLiveCallCopy(bridge);
const useFollow = (watch = false) =>
	useEffect(() => (LIVE_CALL_CHAT_ENABLED ? copy.follow({ watch }) : undefined), [watch]);
const useHeld = <T>(select: (call: LiveCallSnapshot | null) => T): T =>
	useStore(copy.store, ({ call }) => select(call));

/** The transcript of the running call, or of the last one; null until it is known. Only who watches gets new lines. */
export function useLiveCall({ watch = false } = {}): LiveCallSnapshot | null {
	useFollow(watch);
	return useHeld((call) => call);
}

/** Its microphone may be open. After the stop a call goes on being transcribed for a while. */
export const isBeingRecorded = (meta: LiveCallMeta): boolean => meta.active && meta.status !== "finishing";

/** Whether a recording with a live transcript runs. Asking costs nothing. */
export function useLiveCallRuns(): boolean {
	useFollow();
	return useHeld((call) => call !== null && isBeingRecorded(call.meta));
}

export type LiveCall = LiveCallSnapshot & { meta: LiveCallSession };
const isRecordedInto = (call: LiveCallSnapshot | null, noteId: number): call is LiveCall =>
	call?.meta.active === true && call.meta.noteId === noteId;

/**
 * The call that is recorded into a note. It is watched where this computer hears it in passes. A service would hear, and
 * charge for, the same sound twice: it does so only for whoever opens the live transcript.
 */
export function useNoteLiveTranscript(noteId: number): LiveCall | null {
	const call = useHeld((held) => (isRecordedInto(held, noteId) ? held : null));
	useFollow(call?.meta.engine.route === "local");
	return call;
}
