import type { ChatContextMessage, NoteBrew } from "#types/store.ts";
import { cutText } from "#utils/lib/cutText.ts";

/** The longest summary that is handed on whole, unless the caller says otherwise. */
export const BREW_FULL_CHARS = 4000;
const BREW_FULL_COUNT = 2;

/** Earlier summaries come the newest first, messages the oldest first. */
export interface BrewHistory {
	priorBrews?: readonly NoteBrew[];
	chatMessages?: readonly ChatContextMessage[];
	/** Characters of each earlier summary. */
	brewCharCap?: number;
	/** How many of the newest are more than their title. */
	brewFullCount?: number;
}
export interface BrewMaterial extends BrewHistory {
	/** The note's body without its chips. */
	rawContent?: string | null;
	transcriptBlock?: string;
}

/** What a VeskTask reads of a note, each kind of material under its own heading. */
export function buildVeskTaskInput(material: BrewMaterial): string {
	return [
		section("Note Text (pre-context — build on this)", (material.rawContent ?? "").trim()),
		section("Conversation / Transcript", (material.transcriptBlock ?? "").trim()),
		section("Linked Agent Conversation", chatText(material.chatMessages ?? [])),
		section("Previous Brews (for continuity — do not repeat verbatim)", earlierBrews(material)),
	]
		.filter(Boolean)
		.join("\n\n");
}
const section = (heading: string, text: string): string => text && `## ${heading}\n${text}`;

const SPEAKERS: Partial<Record<string, string>> = { user: "User", assistant: "Assistant" };
const chatText = (messages: readonly ChatContextMessage[]): string =>
	messages.flatMap(({ role, content }) => (SPEAKERS[role] ? `${SPEAKERS[role]}: ${content}` : [])).join("\n");

const isAmount = (value: number | undefined, least: number): value is number =>
	Number.isFinite(value) && Number(value) >= least;

function earlierBrews({ priorBrews = [], ...limits }: BrewHistory): string {
	const cap = isAmount(limits.brewCharCap, 1) ? limits.brewCharCap : BREW_FULL_CHARS;
	const fullCount = isAmount(limits.brewFullCount, 0) ? limits.brewFullCount : BREW_FULL_COUNT;
	const titleOf = (brew: NoteBrew) => `${brew.action_name} (${brew.created_at})`;
	const lines = priorBrews.slice(0, fullCount).flatMap((brew) => {
		const { content } = brew;
		return [`### ${titleOf(brew)}`, content.length > cap ? `${cutText(content, cap)}\n…` : content, ""];
	});
	const rest = priorBrews.slice(fullCount).map((brew) => `- ${titleOf(brew)}`);
	if (rest.length > 0) lines.push("### Earlier brews (titles only)", ...rest);
	return lines.join("\n").trim();
}
