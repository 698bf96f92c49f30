import { closeHistory, history, redo, redoDepth, undo, undoDepth } from "@tiptap/pm/history";
import { Fragment, type Node } from "@tiptap/pm/model";
import { EditorState, Selection, type Transaction } from "@tiptap/pm/state";
import { Step } from "@tiptap/pm/transform";
import { applyChange, documentChanges } from "./documentChanges.ts";
import { isEmptyLine, readingOf } from "./markdown/readingOf.ts";

// What can be undone outlives its editor: people clear a text by mistake, and look at another note before they see it.

const MOST_TEXTS = 20;
/** A text before its edits, and how many of them could still be undone. */
interface Edits {
	doc: object;
	edits: { selection: object; steps: object[] }[];
	done: number;
}
/** The latest last. */
const left = new Map<string, Edits>();

export function keepEdits(key: string, last: EditorState): void {
	left.delete(key);
	const done = undoDepth(last);
	if (done + redoDepth(last) === 0) return;
	// Each editor has a schema of its own, which would keep all of it: so the edits are taken back and written down.
	const edits: Edits["edits"] = [];
	let state = last.reconfigure({ plugins: [history()] });
	const apply = (tr: Transaction) => (state = state.apply(tr));
	for (let depth = redoDepth(last); depth > 0; depth--) redo(state, apply);
	for (let depth = undoDepth(state); depth > 0; depth--)
		undo(state, (tr) => {
			const steps = tr.steps.map((step, at) => step.invert(tr.docs[at] ?? tr.before).toJSON()).reverse();
			edits.unshift({ selection: tr.selection.toJSON(), steps });
			apply(tr);
		});
	left.set(key, { doc: state.doc.toJSON(), edits, done });
	const [oldest] = left.keys();
	if (oldest !== undefined && left.size > MOST_TEXTS) left.delete(oldest);
}

/** The text as it is now, behind the edits that its last editor has seen. */
export function resumeEdits(key: string, doc: Node): EditorState {
	const fresh = EditorState.create({ doc, plugins: [history()] });
	const last = left.get(key);
	if (!last) return fresh;
	const { schema, plugins } = fresh;
	let state = EditorState.create({ doc: schema.nodeFromJSON(last.doc), plugins });
	const apply = (tr: Transaction) => (state = state.apply(tr));
	for (const { selection, steps } of last.edits) {
		apply(state.tr.setSelection(Selection.fromJSON(state.doc, selection)));
		const { tr } = state;
		for (const step of steps) tr.step(Step.fromJSON(schema, step));
		apply(closeHistory(tr));
	}
	for (let more = undoDepth(state) - last.done; more > 0; more--) undo(state, apply);
	const isSame = documentChanges(state.doc, doc).length === 0 || readingOf(state.doc) === readingOf(doc);
	const wanted = withEmptyLines(doc, state.doc, isSame);
	const { tr } = state;
	if (!isSame) for (const change of documentChanges(state.doc, wanted).reverse()) applyChange(tr, change);
	apply(closeHistory(tr.setMeta("addToHistory", false)));
	if (!isSame && documentChanges(state.doc, wanted).length > 0) return fresh;
	state.doc = wanted; // how a text is spelled is found by its nodes
	return state;
}
/** Markdown has none at its ends, but an edit may have taken words from there, which need their place to come back. */
function withEmptyLines(doc: Node, before: Node, isSame: boolean): Node {
	const blocks = doc.children.filter((node) => !isEmptyLine(node));
	if (blocks.length !== before.children.filter((node) => !isEmptyLine(node)).length) return doc;
	const children = before.children.map((node) => {
		const same = isEmptyLine(node) ? undefined : blocks.shift();
		return same && (!isSame || same.eq(node)) ? same : node;
	});
	return doc.copy(Fragment.from(children));
}
