import type { ChatContextMessage } from "#types/store.ts";
import { estimateTokens } from "#utils/reasoning/contextBudget.ts";
import { type BrewMaterial, buildVeskTaskInput } from "./buildVeskTaskInput.ts";
import { atomize, packUnits, type Unit } from "./packUnits.ts";

/** Each costs a call of the model. */
export const MAX_BREW_CHUNKS = 8;
/** Of the budget: what every chunk repeats may take. */
const SHARED_MAX_FRACTION = 0.4;
/** With less, a long text would be ground into fragments. */
export const MIN_VIABLE_INPUT_TOKENS = 256;
/** Of headings and of the line that says which part this is. */
const MARGIN_TOKENS = 64;

interface PlanOptions extends BrewMaterial {
	inputBudgetTokens: number;
	maxChunks?: number;
}
type Degradation = "prior_brews_collapsed" | "prior_brews" | "note_split";
export type ChunkRefusal =
	| { ok: false; reason: "too_large"; requiredChunks: number; maxChunks: number }
	| { ok: false; reason: "context_too_small"; inputBudgetTokens: number; minimumTokens: number };
export type ChunkPlan = { ok: true; chunks: string[]; degraded: Degradation[] } | ChunkRefusal;

/**
 * Cuts what a VeskTask reads so that each piece fits one call of the model; mostly there is only one. Every piece holds
 * the note's body and earlier summaries, as far as there is room; transcript and chat are spread over them.
 */
export function planVeskTaskChunks(options: PlanOptions): ChunkPlan {
	const { inputBudgetTokens: budget, maxChunks = MAX_BREW_CHUNKS, ...material } = options;
	const whole = buildVeskTaskInput(material);
	if (estimateTokens(whole) <= budget) return { ok: true, chunks: whole ? [whole] : [], degraded: [] };
	if (budget < MIN_VIABLE_INPUT_TOKENS) {
		const minimumTokens = MIN_VIABLE_INPUT_TOKENS;
		return { ok: false, reason: "context_too_small", inputBudgetTokens: budget, minimumTokens };
	}
	const { shared, sharedTokens, degraded } = degrade(material, Math.floor(budget * SHARED_MAX_FRACTION));
	const isNoteCut = degraded.includes("note_split");
	const payload = Math.max(1, budget - (isNoteCut ? 0 : sharedTokens) - MARGIN_TOKENS);
	const units = unitsOf(material, isNoteCut, Math.max(1, Math.floor(payload / 2)));
	const groups = packUnits(units, payload);
	if (groups.length > maxChunks) {
		return { ok: false, reason: "too_large", requiredChunks: groups.length, maxChunks };
	}
	const chunks = groups.map((group, position) => {
		const textOf = (kind: "note" | "transcript") =>
			group.flatMap((unit) => (unit.kind === kind ? unit.value : [])).join("\n");
		const text = buildVeskTaskInput({
			...shared,
			rawContent: isNoteCut ? textOf("note") : shared.rawContent,
			transcriptBlock: textOf("transcript"),
			chatMessages: group.flatMap((unit) => (unit.kind === "chat" ? unit.value : [])),
		});
		if (groups.length === 1) return text;
		const part = `Part ${position + 1} of ${groups.length}`;
		return `${text}\n\n(${part} — partial source material; the other parts cover the rest.)`;
	});
	return { ok: true, chunks, degraded };
}

/** Makes room: earlier summaries lose their text, then go; at last the note's body is cut as well. */
function degrade(material: BrewMaterial, limit: number) {
	const degraded: Degradation[] = [];
	let shared: BrewMaterial = { ...material, transcriptBlock: "", chatMessages: [] };
	const measure = () => estimateTokens(buildVeskTaskInput(shared));
	let sharedTokens = measure();
	const steps: [Degradation, () => void][] = [
		[
			"prior_brews_collapsed",
			() => {
				shared = { ...shared, priorBrews: shared.priorBrews?.map((brew) => ({ ...brew, content: "" })) };
			},
		],
		["prior_brews", () => (shared = { ...shared, priorBrews: [] })],
	];
	for (const [name, take] of steps) {
		if (sharedTokens <= limit || !shared.priorBrews?.length) break;
		take();
		degraded.push(name);
		sharedTokens = measure();
	}
	if (sharedTokens > limit) degraded.push("note_split");
	return { shared, sharedTokens, degraded };
}

function unitsOf(material: BrewMaterial, isNoteCut: boolean, maxTokens: number): Unit[] {
	const pieces = (kind: "note" | "transcript", text: string | null | undefined): Unit[] =>
		atomize(text, maxTokens).map((value) => ({ kind, value, tokens: estimateTokens(value) }));
	const said = (message: ChatContextMessage): Unit[] =>
		atomize(message.content, maxTokens).map((content) => ({
			kind: "chat",
			value: { ...message, content },
			tokens: estimateTokens(content),
		}));
	return [
		...(isNoteCut ? pieces("note", material.rawContent) : []),
		...pieces("transcript", material.transcriptBlock),
		...(material.chatMessages ?? []).flatMap(said),
	];
}
