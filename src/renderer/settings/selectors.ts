import { type TextReader, textChoiceOf, whoReads } from "#utils/reasoning/whoReads.ts";
import type { SettingsValues } from "./settingsState.ts";
import { getSettings } from "./settingsStore.ts";

/** Who reads the user's text. A new record on every call: screens select it with `useShallow`. */
export const selectTextReader = (state: SettingsValues): TextReader => whoReads(textChoiceOf(state));
export const getTextReader = (): TextReader => selectTextReader(getSettings());
