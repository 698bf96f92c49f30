import { type Node, type Schema, Slice } from "@tiptap/pm/model";
import type { EditorProps } from "@tiptap/pm/view";
import { NoteText } from "./markdown/noteText.ts";

/** Plain text is read as Markdown, and what is copied leaves as such. */
export const markdownClipboard: Pick<EditorProps, "clipboardTextParser" | "clipboardTextSerializer"> = {
	clipboardTextParser: (plain, place) => {
		const doc = new NoteText(place.doc.type.schema).read(plain);
		// A single paragraph joins the line that it is pasted into.
		const depth = doc.childCount === 1 && doc.firstChild?.type.name === "paragraph" ? 1 : 0;
		return new Slice(doc.content, depth, depth);
	},
	clipboardTextSerializer: ({ content, openStart }, { state: { schema } }) => {
		const line = openStart > 0 ? onlyTextblock(content.content) : null;
		if (line?.type.spec.code) return line.textContent;
		return new NoteText(schema)
			.write(asDocument(schema, line ? line.content.content : content.content))
			.trimEnd();
	},
};

/** Words from inside a heading or an item are just words. */
function onlyTextblock([node, ...more]: readonly Node[]): Node | null {
	if (!node || more.length > 0) return null;
	return node.isTextblock ? node : onlyTextblock(node.children);
}
function asDocument(schema: Schema, content: readonly Node[]): Node {
	const blocks = content[0]?.isInline ? schema.nodes.paragraph?.create(null, content) : content;
	return schema.topNodeType.create(null, blocks);
}
