import { getTextReader, selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { isSameReader } from "#utils/reasoning/whoReads.ts";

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
