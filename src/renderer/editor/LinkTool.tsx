import { type Command, type Editor, useEditorState } from "@tiptap/react";
import { Link } from "lucide-react";
import { type KeyboardEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#renderer/ui/Button.tsx";
import { Input } from "#renderer/ui/Field.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import { ToolButton } from "#renderer/ui/Toolbar.tsx";
import { isAddress } from "#utils/notes/markdown/findAddresses.ts";
import { goBehind, selectedAddress } from "./addresses.ts";
import { useShownSelection } from "./useShownSelection.ts";

/** "localhost:3000" has no scheme, "mailto:ann" has one. */
const hasScheme = (address: string) => /^(?:[a-z][a-z+-]*:(?!\d)|tel:)/i.test(address);

const isOnLink = (editor: Editor) => editor.isActive("link") || selectedAddress(editor.state) !== undefined;

/** An address without words stands for itself. */
const write =
	(href: string, { from, to }: { from: number; to: number }): Command =>
	({ tr }) => {
		tr.insertText(href, from, to);
		const link = tr.doc.type.schema.marks.link?.create({ href });
		if (link && !isAddress(href, href)) tr.addMark(from, from + href.length, link);
		return true;
	};

export function LinkTool({ editor }: { editor: Editor }) {
	const { t } = useTranslation();
	const isLink = useEditorState({ editor, selector: () => !editor.isDestroyed && isOnLink(editor) });
	const [isOpen, setIsOpen] = useState(false);
	useShownSelection(editor, isOpen);
	const [address, setAddress] = useState("");
	const field = useRef<HTMLInputElement>(null);
	const wanted = address.trim();
	const toggle = (next: boolean) => {
		if (next) setAddress(editor.getAttributes("link").href ?? selectedAddress(editor.state)?.href ?? "");
		setIsOpen(next);
	};
	const apply = () => {
		editor.view.focus(); // its command waits for the next frame, and the next letters would be lost
		const link = editor.chain().extendMarkRange("link");
		const href = hasScheme(wanted) ? wanted : `https://${wanted}`;
		const { selection } = editor.state;
		const known = selectedAddress(editor.state);
		if (!wanted) link.unsetLink().run();
		else if (known || (selection.empty && !isOnLink(editor)))
			link.command(write(href, known ?? selection)).run();
		else link.setLink({ href }).command(goBehind).run();
		setIsOpen(false);
	};
	const press = (event: KeyboardEvent) => {
		if (event.nativeEvent.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
		event.preventDefault();
		event.stopPropagation();
		if (event.key === "Enter") return apply();
		setIsOpen(false);
		editor.view.focus();
	};
	return (
		<Popover
			label={t("notes.editor.toolbar.link")}
			isOpen={isOpen}
			onOpenChange={toggle}
			className="flex gap-1 p-1"
			findFirstFocus={() => field.current}
			trigger={<ToolButton icon={Link} label={t("notes.editor.toolbar.link")} aria-pressed={isLink} />}
		>
			<Input
				ref={field}
				size="sm"
				type="url"
				className="w-64"
				placeholder="https://"
				aria-label={t("notes.editor.toolbar.linkUrl")}
				value={address}
				onChange={(event) => setAddress(event.target.value)}
				onKeyDown={press}
			/>
			<Button size="sm" onClick={apply}>
				{t(wanted ? "notes.editor.toolbar.linkApply" : "notes.editor.toolbar.linkRemove")}
			</Button>
		</Popover>
	);
}
