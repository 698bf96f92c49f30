/*
 * Chooses which earlier summaries and chat messages go along with a note, within a share of the
 * model's input budget. Settings are normalised first, then the count is capped and the ceiling
 * worked out. The chat is judged alone and goes in whole or not at all; summaries get the room it
 * leaves. They are shortened, then dropped from the oldest, then reduced to titles, then left out.
 * Each step measures the text that would really be built, and notes what it cost in one shared
 * list.
 */
import type { ChatContextMessage, Flag, NoteBrew } from "#types/store.ts";
import { CHARS_PER_TOKEN, estimateTokens } from "#utils/reasoning/contextBudget.ts";
import { BREW_FULL_CHARS, buildVeskTaskInput } from "./buildVeskTaskInput.ts";

/** Shorter ones would hold little more than their opening. */
const MIN_BREW_CHAR_CAP = 400;
/**
 * Each pass only estimates a new cap, so it is measured again. The limit ends the search even
 * where the estimates creep down by one character.
 */
const MAX_SHRINK_PASSES = 8;
const COUNT = { initial: 2, most: 5 };
const PERCENT = { initial: 15, most: 40 };

export interface BrewContextSettings {
	brewContextIncludePriorBrews?: boolean;
	brewContextIncludeLinkedChat?: boolean;
	brewContextPriorBrewCount?: number;
	/** Of what the model can read. */
	brewContextBudgetPercent?: number;
}
type Trim = "count_cap" | "brew_length" | "dropped_brews" | "collapsed_to_titles" | "linked_chat";
export interface ResolvedBrewContext {
	/** The newest first. */
	priorBrews: readonly NoteBrew[];
	/** All or none: a question without its answer would read as a fact. */
	chatMessages: readonly ChatContextMessage[];
	/**
	 * The most characters that each summary's content may take.
	 */
	brewCharCap: number;
	/** 0: only titles are handed on. */
	brewFullCount: number;
	ceilingTokens: number;
	attachedTokens: number;
	/**
	 * Counted against all that were available, so those over the count limit are in it too.
	 */
	droppedBrewCount: number;
	/** Why something was left out, in the order in which it happened. */
	trimmed: Trim[];
}

/**
 * Accepts anything, since stored settings may have the wrong type. What isn't a finite number gets
 * the initial value; the rest is rounded before it is held between 0 and the most.
 */
function clamped(value: unknown, { initial, most }: { initial: number; most: number }): number {
	const number = Number.parseFloat(String(value));
	return Number.isFinite(number) ? Math.min(most, Math.max(0, Math.round(number))) : initial;
}
export const normalizeBrewContextSettings = (settings: BrewContextSettings = {}) => ({
	includePriorBrews: settings.brewContextIncludePriorBrews === true,
	includeLinkedChat: settings.brewContextIncludeLinkedChat === true,
	priorBrewCount: clamped(settings.brewContextPriorBrewCount, COUNT),
	budgetPercent: clamped(settings.brewContextBudgetPercent, PERCENT),
});

/** @param noteMode null: as the setting says */
export const resolvePriorBrewsEnabled = (
	noteMode: Flag | null | undefined,
	isOnForAll: boolean | undefined,
): boolean => (noteMode === 1 || noteMode === 0 ? noteMode === 1 : isOnForAll === true);

interface ContextOptions {
	settings?: BrewContextSettings;
	noteMode?: Flag | null;
	priorBrews?: readonly NoteBrew[];
	chatMessages?: readonly ChatContextMessage[];
	inputBudgetTokens?: number;
}
type Selection = Pick<ResolvedBrewContext, "priorBrews" | "chatMessages" | "brewCharCap" | "brewFullCount">;
/**
 * Measures the finished text, so whatever is put around the contents counts as well.
 */
const measure = (selection: Selection): number => estimateTokens(buildVeskTaskInput(selection));

const NOTHING: Selection = {
	priorBrews: [],
	chatMessages: [],
	brewCharCap: BREW_FULL_CHARS,
	brewFullCount: 0,
};

/**
 * What of a note's history a summary may build on. It errs towards less: too much would push the note itself out of the
 * model's sight.
 */
export function resolveBrewContext(options: ContextOptions = {}): ResolvedBrewContext {
	const { noteMode, priorBrews = [], chatMessages = [], inputBudgetTokens = 0 } = options;
	const settings = normalizeBrewContextSettings(options.settings);
	// Where summaries are switched off the list is empty, so none of them is reported as dropped.
	const available = resolvePriorBrewsEnabled(noteMode, settings.includePriorBrews) ? priorBrews : [];
	const brews = available.slice(0, settings.priorBrewCount);
	let chat = settings.includeLinkedChat ? chatMessages : [];
	const trimmed: Trim[] = [];
	if (brews.length < available.length) trimmed.push("count_cap");

	// A missing, negative or infinite budget counts as 0, and then nothing is attached.
	const budget = Number.isFinite(inputBudgetTokens) ? Math.max(0, inputBudgetTokens) : 0;
	const ceilingTokens = Math.floor((budget * settings.budgetPercent) / 100);
	// Hands out the same list that the steps write to. They must be done by the time the answer is
	// used, as they are below: fitBrews runs before answer is called.
	const answer = (selection: Selection): ResolvedBrewContext => ({
		...selection,
		ceilingTokens,
		attachedTokens: measure(selection),
		droppedBrewCount: available.length - selection.priorBrews.length,
		trimmed,
	});
	if (ceilingTokens === 0) {
		if (brews.length > 0) trimmed.push("dropped_brews");
		if (chat.length > 0) trimmed.push("linked_chat");
		return answer(NOTHING);
	}
	// The chat is measured without summaries, so it takes precedence over them. Once it has
	// passed, leaving out all summaries is sure to fit.
	if (measure({ ...NOTHING, chatMessages: chat }) > ceilingTokens) {
		chat = [];
		trimmed.push("linked_chat");
	}
	return answer(fitBrews(brews, chat, ceilingTokens, trimmed));
}

/** Shorter summaries before fewer: several short ones tell more than one long one. */
function fitBrews(
	brews: readonly NoteBrew[],
	chatMessages: readonly ChatContextMessage[],
	ceiling: number,
	trimmed: Trim[],
): Selection {
	let selection = { ...NOTHING, priorBrews: brews, chatMessages, brewFullCount: brews.length };
	// False without summaries: there is nothing left to cut then.
	const isTooLong = () => selection.priorBrews.length > 0 && measure(selection) > ceiling;
	const keep = (priorBrews: readonly NoteBrew[], brewFullCount = priorBrews.length) => {
		selection = { ...selection, priorBrews, brewFullCount };
	};

	for (let pass = 0; pass < MAX_SHRINK_PASSES && selection.brewCharCap > MIN_BREW_CHAR_CAP; pass++) {
		if (!isTooLong()) break;
		// Goes back to the full length of each content, since only the cap changes and never the
		// summaries themselves.
		selection = { ...selection, brewCharCap: shorterCap(selection, ceiling) };
	}
	if (selection.brewCharCap < BREW_FULL_CHARS) trimmed.push("brew_length");
	// The oldest stand last and go first. The newest one stays, for the steps below to deal with.
	while (selection.priorBrews.length > 1 && isTooLong()) keep(selection.priorBrews.slice(0, -1));
	if (selection.priorBrews.length < brews.length) trimmed.push("dropped_brews");
	if (isTooLong()) {
		// Keeps the summary in the list but gives none in full, which leaves its title.
		keep(selection.priorBrews, 0);
		trimmed.push("collapsed_to_titles");
	}
	if (isTooLong()) {
		keep([]);
		trimmed.push("dropped_brews");
	}
	return selection;
}

/**
 * Needs at least one summary, as it divides by their number; isTooLong sees to that.
 */
function shorterCap(selection: Selection, ceiling: number): number {
	const { priorBrews, brewCharCap } = selection;
	// What the selection takes with empty contents: the chat and all that surrounds the summaries.
	const headings = measure({
		...selection,
		priorBrews: priorBrews.map((brew) => ({ ...brew, content: "" })),
	});
	const room = Math.max(0, ceiling - headings);
	// Shares the rest evenly: with 300 tokens left and two summaries, each gets the characters of
	// 150.
	const cap = Math.floor((room / priorBrews.length) * CHARS_PER_TOKEN);
	// At least one character less than before, so that every pass makes progress, but never below
	// the minimum.
	return Math.max(MIN_BREW_CHAR_CAP, Math.min(cap, brewCharCap - 1));
}
