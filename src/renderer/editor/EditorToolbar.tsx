/*
 * Draws the formatting bar of an editor and keeps its buttons in step with the text at the cursor.
 * Tables hold the marks, lists and block styles, each with an icon and a command; one selector
 * reads which of them are active and whether undo and redo are possible. Each press of their
 * buttons goes through `act`, which focuses the editor, builds a command chain and runs it.
 */
import { type Editor, useEditorState } from "@tiptap/react";
import {
	Bold,
	ChevronDown,
	Code,
	Heading1,
	Heading2,
	Heading3,
	Highlighter,
	Italic,
	List,
	ListChecks,
	ListOrdered,
	type LucideIcon,
	Minus,
	Pilcrow,
	Quote,
	Redo2,
	SquareCode,
	Strikethrough,
	Undo2,
} from "lucide-react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Menu, MenuItem } from "#renderer/ui/Menu.tsx";
import { TextTool, ToolButton, Toolbar, ToolLine } from "#renderer/ui/Toolbar.tsx";
import { LinkTool } from "./LinkTool.tsx";
import { goToText } from "./typing.ts";

/**
 * Only adds steps to the chain and hands it back; `act` runs it, so several steps go out together.
 */
type Run = (editor: ReturnType<Editor["chain"]>) => ReturnType<Editor["chain"]>;
/**
 * These names serve twice, as the editor's own names in `isActive` and as the ends of translation
 * keys. Renaming one here alone would leave its button never pressed or without its text.
 */
type ToggleName =
	"bold" | "italic" | "strike" | "code" | "highlight" | "bulletList" | "orderedList" | "taskList";
/**
 * Not all of these are the editor's names ("quote" is its "blockquote"), so each style except the
 * paragraph brings its own check.
 */
type StyleName = "paragraph" | `heading${1 | 2 | 3}` | "quote" | "codeBlock";
type ActionName = "label" | "blockStyle" | "horizontalRule" | "undo" | "redo";
interface Tool<Name> {
	name: Name;
	icon: LucideIcon;
	run: Run;
}
const MARKS: Tool<ToggleName>[] = [
	{ name: "bold", icon: Bold, run: (chain) => chain.toggleBold() },
	{ name: "italic", icon: Italic, run: (chain) => chain.toggleItalic() },
	{ name: "strike", icon: Strikethrough, run: (chain) => chain.toggleStrike() },
	{ name: "code", icon: Code, run: (chain) => chain.toggleCode() },
	{ name: "highlight", icon: Highlighter, run: (chain) => chain.toggleHighlight() },
];
const LISTS: Tool<ToggleName>[] = [
	{ name: "bulletList", icon: List, run: (chain) => chain.toggleBulletList() },
	{ name: "orderedList", icon: ListOrdered, run: (chain) => chain.toggleOrderedList() },
	{ name: "taskList", icon: ListChecks, run: (chain) => chain.toggleTaskList() },
];
/** Their names are also those of their texts. The first that is true names the block. */
const STYLES: (Tool<StyleName> & { isActive: (editor: Editor) => boolean })[] = [
	...([1, 2, 3] as const).map((level) => ({
		name: `heading${level}` as const,
		icon: [Heading1, Heading2, Heading3][level - 1] ?? Heading1,
		// Choosing the level that is already active turns the heading back into a paragraph.
		run: (chain: Parameters<Run>[0]) => chain.toggleHeading({ level }),
		// In a level 2 heading inside a quote both checks are true. Headings stand first in the
		// list, so the menu shows "heading2".
		isActive: (editor: Editor) => editor.isActive("heading", { level }),
	})),
	{
		name: "quote",
		icon: Quote,
		run: (chain) => chain.toggleBlockquote(),
		isActive: (editor) => editor.isActive("blockquote"),
	},
	{
		name: "codeBlock",
		icon: SquareCode,
		run: (chain) => chain.toggleCodeBlock(),
		isActive: (editor) => editor.isActive("codeBlock"),
	},
];
/**
 * Kept out of the list above because it needs no check: it is the name left over when no style
 * there is active.
 */
const PARAGRAPH: Tool<StyleName> = { name: "paragraph", icon: Pilcrow, run: (chain) => chain.setParagraph() };

interface EditorToolbarProps {
	/** From the editor's `onEditorReady`; nothing is drawn without one. */
	editor: Editor | null;
	disabled?: boolean;
	className?: string;
}
/**
 * The split lets `Tools` call its hooks with an editor that is certainly there; hooks can't be
 * skipped within one component.
 */
export const EditorToolbar = ({ editor, ...rest }: EditorToolbarProps) =>
	editor && <Tools editor={editor} {...rest} />;

function Tools({ editor, disabled, className }: EditorToolbarProps & { editor: Editor }) {
	const { t } = useTranslation();
	const label = (name: ToggleName | StyleName | ActionName) => t(`notes.editor.toolbar.${name}`);
	const now = useEditorState({
		editor,
		// A destroyed editor gives null instead of being asked for its state, and the bar then
		// draws nothing.
		selector: () =>
			editor.isDestroyed
				? null
				: {
						active: [...MARKS, ...LISTS].map(({ name }) => name).filter((name) => editor.isActive(name)),
						style: STYLES.find(({ isActive }) => isActive(editor))?.name ?? PARAGRAPH.name,
						canUndo: editor.can().undo(),
						canRedo: editor.can().redo(),
					},
	});
	if (!now) return null;
	// Returns a handler and does nothing yet, so it can be called while drawing.
	const act = (run: Run) => () => {
		editor.view.focus(); // its command waits for the next frame, and the next letter would be lost
		run(editor.chain()).run();
	};
	const toggles = (tools: Tool<ToggleName>[]) =>
		tools.map(({ name, icon, run }) => (
			<ToolButton
				key={name}
				icon={icon}
				label={label(name)}
				aria-pressed={now.active.includes(name)}
				onClick={act(run)}
			/>
		));
	return (
		<Toolbar
			label={label("label")}
			className={classes(disabled && "pointer-events-none opacity-40", className)}
		>
			{toggles(MARKS)}
			<ToolLine />
			<Menu
				label={label("blockStyle")}
				trigger={
					<TextTool title={label("blockStyle")}>
						{label(now.style)}
						<Icon of={ChevronDown} size="sm" />
					</TextTool>
				}
			>
				{[PARAGRAPH, ...STYLES].map(({ name, icon, run }) => (
					<MenuItem key={name} icon={icon} isChecked={name === now.style} onSelect={act(run)}>
						{label(name)}
					</MenuItem>
				))}
			</Menu>
			<ToolLine />
			{toggles(LISTS)}
			<ToolLine />
			<LinkTool editor={editor} />
			<ToolButton
				icon={Minus}
				label={label("horizontalRule")}
				onClick={act((chain) => chain.setHorizontalRule().command(goToText))}
			/>
			<ToolLine />
			<ToolButton
				icon={Undo2}
				label={label("undo")}
				disabled={!now.canUndo}
				onClick={act((chain) => chain.undo())}
			/>
			<ToolButton
				icon={Redo2}
				label={label("redo")}
				disabled={!now.canRedo}
				onClick={act((chain) => chain.redo())}
			/>
		</Toolbar>
	);
}
