import { type Editor, Node } from "@tiptap/core";
import { ReactNodeViewRenderer } from "@tiptap/react";
import { BrewChipView } from "./BrewChipView.tsx";

const text = (name: string) => ({
	default: "",
	parseHTML: (element: HTMLElement) => element.getAttribute(name) ?? "",
	renderHTML: () => ({}),
});

/** Deleting beside a chip marks it first. */
const markNeighbour =
	(side: "nodeBefore" | "nodeAfter") =>
	({ editor }: { editor: Editor }): boolean => {
		const { selection, doc } = editor.state;
		const { $from, empty } = selection;
		const isAfter = side === "nodeAfter";
		const { size } = $from.parent.content;
		if (!empty || size === 0 || $from.depth === 0 || $from.parentOffset !== (isAfter ? size : 0))
			return false;
		const edge = isAfter ? $from.after() : $from.before();
		const chip = doc.resolve(edge)[side];
		if (chip?.type.name !== "brewChip") return false;
		return editor.commands.setNodeSelection(isAfter ? edge : edge - chip.nodeSize);
	};

/** The line of a note that stands for one of its summaries. */
export const BrewChip = Node.create({
	name: "brewChip",
	group: "block",
	atom: true,
	selectable: true,
	draggable: false,
	addAttributes: () => ({
		brewId: {
			default: null,
			parseHTML: (element) => Number(element.getAttribute("data-brew-id")),
			renderHTML: () => ({}),
		},
		title: text("data-title"),
		createdAt: text("data-created-at"),
	}),
	parseHTML: () => [{ tag: 'div[data-type="brewChip"]' }],
	renderHTML: ({ node: { attrs } }) => [
		"div",
		{
			"data-type": "brewChip",
			"data-brew-id": attrs.brewId,
			"data-title": attrs.title,
			"data-created-at": attrs.createdAt,
		},
	],
	addKeyboardShortcuts: () => ({
		Delete: markNeighbour("nodeAfter"),
		Backspace: markNeighbour("nodeBefore"),
	}),
	// What is pressed in it is no press on the text.
	addNodeView: () =>
		ReactNodeViewRenderer(BrewChipView, {
			stopEvent: ({ event }) =>
				event.target instanceof Element && event.target.closest("button, .slider") !== null,
		}),
});
