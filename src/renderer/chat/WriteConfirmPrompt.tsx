import { ArrowRight, FileText, Folder, type LucideIcon } from "lucide-react";
import { useEffect, useId, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { useFirstMoment } from "#renderer/ui/useFirstMoment.ts";
import { oneLine, textOf } from "#utils/chat/loose.ts";
import type { PendingToolConfirm } from "./agent/chatTurn.ts";
import { focusChatInput } from "./composer/focusChatInput.ts";
import { toolIcon } from "./messages/toolLooks.ts";

const MAX_TITLE_CHARS = 200;
/** Many lines without a visible sign would push what follows out of sight. */
const GAP = /\n[\s\p{Default_Ignorable_Code_Point}\u2800]*\n/gu;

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
	const present = usePresentTitle(isChange ? Number(args.id) : null);
	const text = (textOf(args.content) || textOf(args.text) || textOf(args.query)).replace(GAP, "\n\n");
	const folder = textOf(args.folder);
	useEffect(() => {
		const { activeElement: focused } = document;
		const isWriting = focused instanceof HTMLInputElement && focused.value !== "";
		if (!isWriting && !focused?.closest("[role=dialog]")) cancel.current?.focus();
	}, []);
	const firstMoment = useFirstMoment({ withKeys: true });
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
	const hasFacts = folder || (isChange && (present || title));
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
				<Button size="sm" look="primary" onClick={() => answer(true)}>
					{t(isNew || isChange ? "chat.harness.confirm.save" : "chat.harness.confirm.allow")}
				</Button>
			</div>
			<div id={id} className="grid gap-1.5 empty:hidden">
				{hasFacts && (
					<div className="cluster small muted flex-wrap">
						{isChange && present && <Fact icon={FileText}>{present}</Fact>}
						{isChange && title && <Fact icon={ArrowRight}>{title}</Fact>}
						{folder && <Fact icon={Folder}>{folder}</Fact>}
					</div>
				)}
				{text && (
					// biome-ignore lint/a11y/noNoninteractiveTabindex: who has no pointer scrolls it with the keys
					<div className="words scroll" tabIndex={0}>
						{text}
					</div>
				)}
			</div>
		</div>
	);
}

/** Whole: what is cut off could be what matters. */
const Fact = ({ icon, children }: { icon: LucideIcon; children: string }) => (
	<span className="cluster min-w-0 text-foreground">
		<Icon of={icon} size="sm" />
		<span className="min-w-0 wrap-anywhere">{children}</span>
	</span>
);

function usePresentTitle(noteId: number | null): string {
	const [title, setTitle] = useState("");
	useEffect(() => {
		if (!noteId) return;
		let isGone = false;
		bridge.getNote(noteId).then(
			(note) => !isGone && setTitle(oneLine(note?.title ?? "", MAX_TITLE_CHARS)),
			() => {}, // the number says which note it is
		);
		return () => {
			isGone = true;
		};
	}, [noteId]);
	return title;
}
