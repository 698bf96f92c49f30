/*
 * Maps an interval to a translation key and an engine or provider id to a name to show, each with
 * a fallback, so that an unlisted value still gives text.
 */
import { findProvider } from "#config/providers.ts";

const INTERVAL_LABELS = {
	30: "chat.live.interval.s30",
	60: "chat.live.interval.m1",
	90: "chat.live.interval.m1_5",
	120: "chat.live.interval.m2",
	180: "chat.live.interval.m3",
	300: "chat.live.interval.m5",
} as const;
type Labelled = keyof typeof INTERVAL_LABELS;

/**
 * The cast just satisfies the compiler: a number such as 45 finds nothing and falls to the entry
 * for 90.
 */
export const getLiveIntervalLabelKey = (seconds: number): (typeof INTERVAL_LABELS)[Labelled] =>
	INTERVAL_LABELS[seconds as Labelled] ?? INTERVAL_LABELS[90];

const LOCAL_ENGINES: Readonly<Record<string, string>> = { whisper: "Whisper", parakeet: "Parakeet" };

/** Who transcribes a call. */
export const getProviderDisplayName = (id = ""): string => LOCAL_ENGINES[id] ?? findProvider(id)?.label ?? id;
