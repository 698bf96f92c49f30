import { latinKey } from "#utils/hotkeys/latinKey.ts";

/** Whoever waits longer than this has noticed, and the keys go on working elsewhere. */
const LONGEST_MS = 10_000;

/** A field that nobody sees: input methods and Backspace work in it as they do anywhere. */
let field: HTMLTextAreaElement | null = null;
let isComposing = false;
let focusedBefore: Element | null = null;
/** What was asked for meanwhile, and how much had been typed by then. */
let waiting: { typed: number; run: () => void }[] = [];
/** What was pasted. A sign that nobody types stands for each of them in the field, so that Backspace takes it whole. */
const pasted = new Map<string, DataTransfer>();
const FIRST_SIGN = 0xe000;

/**
 * From now on until the field or text that was asked for has the focus, what is typed is meant for that, not for the last
 * one. `onEscape` takes back what was asked for, if that can be.
 */
export function keepKeys(typedBefore = "", onEscape?: () => void): void {
	if (field) return;
	if (!typedBefore) pasted.clear();
	focusedBefore = document.activeElement;
	const kept = document.createElement("textarea");
	kept.value = typedBefore;
	kept.className = "visually-hidden top-0"; // below the window's content it would make the page scroll
	kept.wrap = "off"; // as narrow as it is, Home and End would go to the next letter
	kept.addEventListener("paste", (event) => {
		event.preventDefault();
		const copy = new DataTransfer(); // what the event has can't be read later
		for (const type of event.clipboardData?.types ?? [])
			if (type !== "Files") copy.setData(type, event.clipboardData?.getData(type) ?? "");
		const sign = String.fromCharCode(FIRST_SIGN + pasted.size);
		pasted.set(sign, copy);
		kept.setRangeText(sign, kept.selectionStart, kept.selectionEnd, "end");
	});
	kept.addEventListener("keydown", (event) => {
		if (event.key === "Escape" && !event.isComposing) onEscape?.();
		if (event.key !== "Tab") return;
		event.preventDefault(); // it leads to some button, which the next blank presses
		if (!event.shiftKey) kept.setRangeText("\t", kept.selectionStart, kept.selectionEnd, "end");
	});
	kept.addEventListener("compositionstart", () => (isComposing = true));
	kept.addEventListener("compositionend", () => (isComposing = false));
	// A dialog that closes gives the focus back to where it came from, a second click takes it. A dialog that stays keeps it.
	let returns = 0;
	kept.addEventListener("blur", () =>
		queueMicrotask(() => kept.isConnected && document.hasFocus() && returns++ < 3 && kept.focus()),
	);
	field = kept;
	isComposing = false;
	document.body.append(kept);
	kept.focus({ preventScroll: true });
	setTimeout(() => field === kept && takeKeptKeys(), LONGEST_MS);
}

/** For whoever has the focus now. Enter is a line break. */
export const takeKeptKeys = (): string =>
	takeKeptInput()
		.map((part) => (typeof part === "string" ? part : part.getData("text/plain")))
		.join("");

/** The same for a text to which a paste is more than its words: letter by letter. */
export const takeKeptInput = (): (string | DataTransfer)[] =>
	Array.from(takeSigns(), (sign) => pasted.get(sign) ?? sign);

/** Nobody wants any more what they were kept for. */
export function dropKeptKeys(): void {
	if (!field) return;
	const before = focusedBefore;
	takeSigns();
	if (before instanceof HTMLElement) before.focus({ preventScroll: true });
}

function takeSigns(): string {
	const text = field?.value ?? "";
	field?.remove();
	field = null;
	const [next, ...others] = waiting;
	if (!next) return text;
	waiting = others.map(({ typed, run }) => ({ typed: typed - next.typed, run }));
	queueMicrotask(() => {
		keepKeys(text.slice(next.typed)); // by now the others are written where they belong
		next.run();
	});
	return text.slice(0, next.typed);
}

/** For what keeps them itself: letters that were typed for something that is still opening get there first. */
export function afterKeptKeys(run: () => void): void {
	if (!field) run();
	else if (waiting.at(-1)?.run !== run) waiting.push({ typed: field.value.length, run }); // not for a key pressed twice
}

/** For a dialog that takes them: where the focus belongs when it closes. */
export const focusBeforeKeys = (): HTMLElement | null =>
	field && focusedBefore instanceof HTMLElement ? focusedBefore : null;

/** Of a key that is pressed where nothing can be written. A blank presses a button. */
export function bringsWords(
	event: Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "altKey" | "metaKey">,
): boolean {
	if (event.ctrlKey || event.metaKey) return latinKey(event) === "v" && !event.altKey;
	return event.key.length === 1 && event.key !== " " && !event.altKey;
}

/** Not in the middle of a word that an input method is still making. */
export function afterComposing(run: () => void): void {
	if (field && isComposing) field.addEventListener("compositionend", () => setTimeout(run), { once: true });
	else run();
}
