import { useEffect, useRef, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { DictationActions } from "#renderer/dictation/dictationController.ts";
import { CONFIRM_MS } from "./DictationPill.tsx";

/** Less is soon said again. */
const SHORT_MS = 60_000;

/**
 * The key that throws a dictation away is taken on the whole desktop, and other programs have uses for it: of a long one it
 * only asks, and the second press does it. Answers whether it asks now.
 */
export function useCancelKey(
	{ isStarting, isRecording }: { isStarting: boolean; isRecording: boolean },
	cancelRecording: DictationActions["cancelRecording"],
): boolean {
	const [isAsking, setIsAsking] = useState(false);
	const startedAt = useRef(0);
	useEffect(() => {
		if (isRecording) startedAt.current = performance.now();
	}, [isRecording]);
	useEffect(() => {
		if (!isAsking) return;
		const timer = setTimeout(() => setIsAsking(false), CONFIRM_MS);
		return () => clearTimeout(timer);
	}, [isAsking]);
	useEffect(
		() =>
			bridge.onCancelHotkeyPressed(() => {
				const isLong = isRecording && performance.now() - startedAt.current > SHORT_MS;
				const isFirst = isLong && !isAsking;
				setIsAsking(isFirst);
				if (!isFirst && (isStarting || isRecording)) cancelRecording();
			}),
		[isStarting, isRecording, isAsking, cancelRecording],
	);
	return isAsking && isRecording;
}
