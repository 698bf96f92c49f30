/*
 * Tries a task's prompt on a note and returns either the answer or a code for why there is none.
 * Before the model is asked, there must be a model, a note with text, and enough room beside the
 * prompt in the context window. A note that is too long is cut and the result says so. If the
 * model call fails, that too comes back as a result and is not thrown.
 */
import { buildModelErrorMessage } from "#renderer/reasoning/modelErrorToast.tsx";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { ActionItem, NoteItem } from "#types/store.ts";
import { stripForgedBrewChips } from "#utils/brews/brewChipMarkdown.ts";
import { buildVeskTaskInput } from "#utils/brews/input/buildVeskTaskInput.ts";
import { MIN_VIABLE_INPUT_TOKENS } from "#utils/brews/input/planVeskTaskChunks.ts";
import { buildVeskTaskSystemPrompt } from "#utils/brews/input/veskTaskPrompts.ts";
import { isPromptTheBottleneck } from "#utils/brews/veskTaskValidation.ts";
import { cutText } from "#utils/lib/cutText.ts";
import {
	charsIn,
	computeInputBudget,
	DEFAULT_CONTEXT_TOKENS,
	estimateTokens,
} from "#utils/reasoning/contextBudget.ts";
import type { ModelErrorInput } from "#utils/reasoning/modelErrorGuidance.ts";
import { withoutFence } from "#utils/reasoning/withoutFence.ts";
import { dictionaryOf, readNote } from "./summarize.ts";
import { findSummaryModel } from "./summaryModel.ts";

export type ActionPreviewResult =
	| { ok: true; text: string /** Only the beginning of the note was read. */; truncated: boolean }
	| {
			ok: false;
			/** Names its text below `notes.veskTasks.errors`. */
			code: "noModel" | "previewEmptyNote" | "promptCrowdsOutNote" | "contextTooSmall" | "actionFailed";
			/**
			 * Values for the placeholders of that text, such as the model's id and the size of the
			 * prompt in tokens.
			 */
			params?: Record<string, string | number>;
			/** What helps, where the model is why. */
			advice?: string | null;
	  };

/** Tries a VeskTask on a note, in one call. Nothing of it is kept. */
export async function previewAction(
	{ prompt }: Pick<ActionItem, "prompt">,
	note: NoteItem | null,
): Promise<ActionPreviewResult> {
	const model = findSummaryModel(getSettings());
	if (model.isMissing) return { ok: false, code: "noModel" };
	// Without a note this is null, which ends in the same refusal as a note of nothing but
	// whitespace.
	const read = note && readNote(note);
	const whole = read ? buildVeskTaskInput(read) : "";
	if (!read || !whole.trim()) return { ok: false, code: "previewEmptyNote" };
	const parts = { ...read, actionPrompt: prompt, ...dictionaryOf(getSettings()) };
	// Built before the budget is reckoned, since the system prompt takes its share of the same
	// window.
	const systemPrompt = buildVeskTaskSystemPrompt(parts);
	// Null means that nobody knows the window; the default is then used in its place.
	const contextTokens = (await model.contextTokens()) ?? DEFAULT_CONTEXT_TOKENS;
	const budget = computeInputBudget({ contextTokens, systemPromptTokens: estimateTokens(systemPrompt) });
	if (budget < MIN_VIABLE_INPUT_TOKENS) {
		const promptTokens = estimateTokens(prompt);
		// Both codes mean too little room. The task's prompt alone, without the rest of the system
		// prompt, is weighed against the window to tell which of the two is to blame.
		return isPromptTheBottleneck(promptTokens, contextTokens)
			? { ok: false, code: "promptCrowdsOutNote", params: { model: model.id, promptTokens } }
			: { ok: false, code: "contextTooSmall", params: { model: model.id } };
	}
	// With a budget of 3,000 tokens, a note estimated at 5,000 is cut to the characters that
	// charsIn allows for 3,000 and marked as truncated; one of exactly 3,000 goes out whole.
	const truncated = estimateTokens(whole) > budget;
	const text = truncated ? cutText(whole, charsIn(whole, budget)) : whole;
	try {
		// The fence comes off first, so chips are looked for in the bare answer. If only
		// whitespace is left after both steps, that counts as a failure.
		const answer = stripForgedBrewChips(withoutFence(await model.ask(text, systemPrompt))).text;
		return answer.trim() ? { ok: true, text: answer, truncated } : { ok: false, code: "actionFailed" };
	} catch (error) {
		return { ok: false, code: "actionFailed", advice: buildModelErrorMessage(error as ModelErrorInput) };
	}
}
