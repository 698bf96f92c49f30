import { ArrowRight, FileText, Folder, type LucideIcon, Minus, Pencil } from "lucide-react";
import { useEffect, useId, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { useFirstMoment } from "#renderer/ui/useFirstMoment.ts";
import type { NoteItem } from "#types/store.ts";
import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { describeTextChange, type TextChange } from "#utils/chat/describeTextChange.ts";
import { oneLine, textOf } from "#utils/chat/loose.ts";
import type { PendingToolConfirm } from "./agent/chatTurn.ts";
import { focusChatInput } from "./composer/focusChatInput.ts";
import { toolIcon } from "./messages/toolLooks.ts";

const MAX_TITLE_CHARS = 200;
/** Many lines without a visible sign would push what follows out of sight. */
const GAP = /\n[\s\p{Default_Ignorable_Code_Point}\u2800]*\n/gu;
/** So would many such signs within a line. */
const WIDE = /(?:[^\S\n]|[\p{Default_Ignorable_Code_Point}\u2800]){20,}/gu;

interface WriteConfirmPromptProps {
	pending: PendingToolConfirm;
	onAnswer: (isAllowed: boolean) => void;
}
/**
 * Asks before the agent changes anything, and shows what would change: text in a note may have talked the model into it.
 * One for each call: `key={callId}`.
 */
export function WriteConfirmPrompt({ pending: { name, args }, onAnswer }: WriteConfirmPromptProps) {
	const { t } = useTranslation();
	const id = useId();
	const cancel = useRef<HTMLButtonElement>(null);
	const isNew = name === "create_note";
	const isChange = name === "update_note";
	const title = textOf(args.title).trim();
	const present = usePresentNote(isChange ? Number(args.id) : null);
	const given = textOf(args.content) || textOf(args.text) || textOf(args.query);
	const text = given.replace(GAP, "\n\n").replace(WIDE, " ");
	const change = useMemo(() => {
		const before = stripBrewChipsFromContent(present?.content ?? "").replace(WIDE, " ");
		return present && text ? describeTextChange(before, text) : null;
	}, [present, text]);
	const folder = textOf(args.folder);
	useEffect(() => {
		const { activeElement: focused } = document;
		const isWriting = focused instanceof HTMLInputElement && focused.value !== "";
		if (!isWriting && !focused?.closest("[role=dialog]")) cancel.current?.focus();
	}, []);
	const firstMoment = useFirstMoment({ withKeys: true, of: String(present?.id) }); // its text moves the buttons
	const answer = (isAllowed: boolean) => {
		focusChatInput(); // before the buttons go
		onAnswer(isAllowed);
	};
	const question = () => {
		if (isNew) {
			return t("chat.harness.confirm.createNote", { title: title || t("chat.harness.confirm.untitled") });
		}
		if (isChange) return t("chat.harness.confirm.updateNote", { id: textOf(args.id) });
		if (name === "copy_to_clipboard") return t("chat.harness.confirm.copy");
		if (name === "web_search") return t("chat.harness.confirm.searchWeb");
		return t("chat.harness.confirm.generic", { tool: name });
	};
	const { removed = 0, changed = 0 } = change ?? {};
	// One that goes is shown whole
	const presentTitle = oneLine(present?.title ?? "", title ? Number.POSITIVE_INFINITY : MAX_TITLE_CHARS);
	const hasFacts = folder || (isChange && (presentTitle || title)) || removed + changed > 0;
	return (
		<div
			className="confirm scroll"
			role="alertdialog"
			aria-labelledby={`${id}-question`}
			aria-describedby={id}
		>
			<div className="cluster gap-2.5" {...firstMoment}>
				<Icon of={toolIcon(name)} />
				<span className="min-w-0 grow text-pretty wrap-anywhere" id={`${id}-question`}>
					{question()}
				</span>
				<Button ref={cancel} size="sm" look="quiet" onClick={() => answer(false)}>
					{t("chat.harness.confirm.cancel")}
				</Button>
				<Button
					size="sm"
					look="primary"
					disabled={isChange && present === undefined} // until it shows what goes
					onClick={() => answer(true)}
				>
					{t(isNew || isChange ? "chat.harness.confirm.save" : "chat.harness.confirm.allow")}
				</Button>
			</div>
			<div id={id} className="grid gap-1.5 empty:hidden">
				{hasFacts && (
					<div className="cluster small muted flex-wrap">
						{removed > 0 && (
							<Fact icon={Minus} className="text-destructive">
								{t("chat.harness.confirm.removed", { count: removed })}
							</Fact>
						)}
						{changed > 0 && (
							<Fact icon={Pencil}>{t("chat.harness.confirm.changed", { count: changed })}</Fact>
						)}
						{presentTitle && <Fact icon={FileText}>{presentTitle}</Fact>}
						{isChange && title && <Fact icon={ArrowRight}>{title}</Fact>}
						{folder && <Fact icon={Folder}>{folder}</Fact>}
					</div>
				)}
				{text && !(isChange && present === undefined) && (
					// biome-ignore lint/a11y/noNoninteractiveTabindex: who has no pointer scrolls it with the keys
					<div className="words scroll" tabIndex={0}>
						{change ? <Changes {...change} /> : text}
					</div>
				)}
			</div>
		</div>
	);
}

interface FactProps {
	icon: LucideIcon;
	className?: string;
	children: string;
}
/** Whole: what is cut off could be what matters. */
const Fact = ({ icon, className = "text-foreground", children }: FactProps) => (
	<span className={classes("cluster min-w-0", className)}>
		<Icon of={icon} size="sm" />
		<span className="min-w-0 wrap-anywhere">{children}</span>
	</span>
);

const ELEMENTS = { kept: "span", gone: "del", new: "ins" } as const;
function Changes({ rows }: Pick<TextChange, "rows">) {
	const { t } = useTranslation();
	return rows.map((row, line) => (
		// biome-ignore lint/suspicious/noArrayIndexKey: they never change
		<div key={line}>
			{typeof row === "number" ? (
				<small>{t("chat.harness.confirm.unchanged", { count: row })}</small>
			) : (
				row.map(({ is, text }, place) => {
					const Element = ELEMENTS[is];
					// biome-ignore lint/suspicious/noArrayIndexKey: they never change
					return <Element key={place}>{text}</Element>;
				})
			)}
		</div>
	));
}

/** The note that would be changed; undefined until it is read, null if it can't be. */
function usePresentNote(noteId: number | null): NoteItem | null | undefined {
	const [note, setNote] = useState<NoteItem | null>();
	useEffect(() => {
		if (noteId === null) return;
		let isGone = false;
		const show = (read: NoteItem | null) => !isGone && setNote(read);
		bridge.getNote(noteId).then(show, () => show(null)); // the number says which note it is
		return () => {
			isGone = true;
		};
	}, [noteId]);
	return note;
}
