import { AUDIO_EXTENSIONS } from "#utils/speech/audioType.ts";
import { OWN_KEY_LIMIT_BYTES } from "#utils/speech/speechTarget.ts";

const KIB = 1024;
const MIB = KIB * KIB;
const CLOUD_LIMIT_BYTES = 500 * MIB;
const TITLE_WORDS = 6;
const TITLE_SIGNS = 60;
const wholeSigns = new Intl.Segmenter(undefined, { granularity: "grapheme" });

export const isAudioFileName = (name: string): boolean =>
	AUDIO_EXTENSIONS.includes(name.slice(name.lastIndexOf(".") + 1).toLowerCase());

/** "18.4 MB", with one decimal from kilobytes on. */
export function formatUploadSize(bytes: number, language = "en"): string {
	if (bytes < KIB) return `${bytes} B`;
	const { format } = new Intl.NumberFormat(language, { minimumFractionDigits: 1, maximumFractionDigits: 1 });
	return bytes < MIB ? `${format(bytes / KIB)} KB` : `${format(bytes / MIB)} MB`;
}

/** Where a file would be recognised. A server of the user's own has limits that nobody here knows. */
export type UploadRoute = "local" | "account" | "ownKey" | "ownServer";
/** "parts": it goes in several. */
export type UploadFit = "fits" | "parts" | "tooLargeForKey" | "tooLarge";
export function fitUpload(bytes: number, route: UploadRoute): UploadFit {
	if (route === "ownKey") return bytes > OWN_KEY_LIMIT_BYTES ? "tooLargeForKey" : "fits";
	if (route !== "account" || bytes <= OWN_KEY_LIMIT_BYTES) return "fits";
	return bytes > CLOUD_LIMIT_BYTES ? "tooLarge" : "parts";
}

/** The note's title until there are words. */
export const titleOfFile = (name: string): string => name.replace(/\.[^.]*$/, "") || name;

/** The first words of a text; some languages write them without blanks. */
export function firstWords(text: string): string {
	const words = text.trim().split(/\s+/);
	const beginning = words.slice(0, TITLE_WORDS).join(" ");
	const signs = Array.from(wholeSigns.segment(beginning), ({ segment }) => segment);
	const isCut = words.length > TITLE_WORDS || signs.length > TITLE_SIGNS;
	return signs.slice(0, TITLE_SIGNS).join("") + (isCut ? "..." : "");
}
