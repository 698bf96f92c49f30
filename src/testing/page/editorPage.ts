import { getSchema } from "@tiptap/core";
import { EditorState } from "@tiptap/pm/state";
import { EditorView } from "@tiptap/pm/view";
import type { Editor } from "@tiptap/react";
import { createElement } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import styles from "#renderer/editor/editor.css?inline";
import { editorKit } from "#renderer/editor/editorKit.ts";
import { NoteText } from "#renderer/editor/markdown/noteText.ts";
import { RichTextEditor } from "#renderer/editor/RichTextEditor.tsx";

const ROUNDS = 12;
/** Of many, the one that nothing else on the computer has disturbed. */
const quickest = (values: number[]): number => Math.min(...values);
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;
/** In milliseconds, laid out. */
function timed(work: () => void): number {
	const start = performance.now();
	work();
	document.body.getBoundingClientRect();
	return performance.now() - start;
}
/** Editors that have gone are cleared away a moment later. */
const pause = () => new Promise((next) => setTimeout(next, 50));
const newPlace = () => document.body.appendChild(document.createElement("div"));

/** The note editor beside a bare one with the same document; a letter typed where it can be seen. */
async function measureEditor(markdown: string): Promise<{ open: number; bare: number; key: number }> {
	const schema = getSchema(editorKit({ hasBrewChips: true }));
	/** Words that the browser hasn't drawn yet: it remembers their shapes. */
	const freshNote = (turn: number) => markdown.replace(/[eo]/g, String.fromCharCode(97 + turn));
	const sheet = document.head.appendChild(document.createElement("style"));
	sheet.textContent = styles;
	const whole = document.head.appendChild(document.createElement("style"));
	whole.textContent = ".ProseMirror * { content-visibility: visible !important; }";
	const times = { open: [] as number[], bare: [] as number[], key: [] as number[] };
	for (let round = 0; round < ROUNDS; round++) {
		sheet.disabled = true; // it would dress the bare one as well
		whole.disabled = false;
		const doc = new NoteText(schema).read(freshNote(2 * round));
		const barePlace = newPlace();
		let view: EditorView | undefined;
		times.bare.push(
			timed(() => {
				view = new EditorView(barePlace, { state: EditorState.create({ doc }) });
			}),
		);
		view?.destroy();
		barePlace.remove();
		await pause();

		sheet.disabled = false;
		whole.disabled = true;
		const place = newPlace();
		const root = createRoot(place);
		let editor: Editor | null = null;
		const onEditorReady = (ready: Editor | null) => {
			editor ??= ready;
		};
		const element = createElement(RichTextEditor, { value: freshNote(2 * round + 1), onEditorReady });
		times.open.push(timed(() => flushSync(() => root.render(element))));
		const { view: ours } = editor as unknown as Editor;
		for (let letter = 0; letter < 5; letter++)
			times.key.push(timed(() => ours.dispatch(ours.state.tr.insertText("x", 1))));
		flushSync(() => root.unmount());
		place.remove();
		await pause();
	}
	return { open: quickest(times.open), bare: quickest(times.bare), key: median(times.key) };
}
Object.assign(window, { measureEditor });
