import { getTextReader, selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { isSameReader, type TextReader } from "#utils/reasoning/whoReads.ts";

/** Whoever is left in the settings reads nothing more: what they were asked ends there. */
export function untilReaderIsLeft(signal?: AbortSignal) {
	const reader = getTextReader();
	const left = new AbortController();
	const stop = useSettingsStore.subscribe((settings) => {
		if (!isSameReader(reader, selectTextReader(settings))) left.abort();
	});
	return {
		reader,
		signal: signal ? AbortSignal.any([signal, left.signal]) : left.signal,
		isLeft: () => left.signal.aborted,
		stop,
	};
}

const PASSING_MS = 1000;
/** Arrow keys lead past providers on the way to another one: whoever stays for a moment is chosen. */
async function untilReaderIsChosen(): Promise<void> {
	const reader = getTextReader();
	await new Promise((next) => setTimeout(next, PASSING_MS));
	if (!isSameReader(reader, getTextReader())) await untilReaderIsChosen();
}

/** Work with whoever is chosen at this moment. When they are left before its end, it begins anew with the next one. */
export async function withReader<T>(
	work: (signal: AbortSignal, reader: TextReader) => Promise<T>,
	signal?: AbortSignal,
): Promise<T> {
	const following = untilReaderIsLeft(signal);
	try {
		return await work(following.signal, following.reader);
	} catch (error) {
		if (signal?.aborted || !following.isLeft()) throw error;
	} finally {
		following.stop();
	}
	await untilReaderIsChosen();
	signal?.throwIfAborted();
	return withReader(work, signal);
}
