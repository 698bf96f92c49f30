import { i18nMain } from "#helpers/app/i18nMain.ts";

/** Whether an incomplete text may replace the one that is there: only if that lacks words, too, and more of them. */
export const hasMoreWords = (text: string, known: string): boolean =>
	!known || (known.includes(i18nMain.t("transcript.gap.notTranscribed")) && text.length > known.length);
