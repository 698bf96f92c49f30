/*
 * Draws one note of the picker: a row of chips for the note, its summaries and its transcript,
 * and, when expanded, a chip for each single summary. Both rows go through `toggle`, which works
 * out whether a chip is pressed, disabled or refused. The row holds no state; clicks go up through
 * `onToggle` and `onExpand`, and the new lists come back as props.
 */
import { Check, ChevronDown, ChevronRight, Coffee, type LucideIcon } from "lucide-react";
import { useTranslation } from "react-i18next";
import { partIcons } from "#renderer/chat/messages/AttachmentChip.tsx";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { Chip } from "#renderer/ui/Chip.tsx";
import type { ChatAttachment } from "#types/chat.ts";
import type { NoteBrew } from "#types/store.ts";
import { attachmentKey, MAX_ATTACHMENTS } from "#utils/chat/attachments.ts";
import { dayOf, type NoteCandidate } from "./noteCandidates.ts";

interface AttachmentPickerRowProps {
	note: NoteCandidate;
	attachments: readonly ChatAttachment[];
	onToggle: (attachment: ChatAttachment) => void;
	isExpanded: boolean;
	onExpand: () => void;
	/** Undefined until they are read. */
	brews: NoteBrew[] | undefined;
}
export function AttachmentPickerRow(props: AttachmentPickerRowProps) {
	const { note, attachments, onToggle, isExpanded, onExpand, brews } = props;
	const { t, i18n } = useTranslation();
	const title = note.title || t("chat.harness.attach.untitled");
	const of = { noteId: note.id, title };
	// Compares keys, not objects: the attachments below are made anew on each render and would
	// never be identical to the stored ones.
	const isAttached = (attachment: ChatAttachment) =>
		attachments.some((other) => attachmentKey(other) === attachmentKey(attachment));
	const isFull = attachments.length >= MAX_ATTACHMENTS;
	// A summary without a `brewId` stands for all summaries of the note, so the single ones below
	// are then covered by it.
	const hasAllSummaries = isAttached({ ...of, part: "summary" });
	// False means that the part can be attached; a text is the reason why not and becomes the
	// tooltip of the chip.
	const refusals = {
		note: false,
		summary: !note.hasSummary && t("chat.harness.attach.noSummaries"),
		transcript: !note.hasTranscript && t("chat.harness.attach.noTranscript"),
	} as const;

	/** `refusal` says why it can't be attached. */
	const toggle = (
		attachment: ChatAttachment,
		look: { icon: LucideIcon; name: string; refusal?: string | false; isCovered?: boolean },
	) => {
		// At the limit a pressed chip stays enabled so that it can be taken off, while the others
		// are disabled. A refusal disables even a pressed chip: once all summaries are attached,
		// each single one shows the check mark but can't be clicked, and its tooltip tells that it
		// is covered.
		const isOn = look.isCovered || isAttached(attachment);
		return (
			<Chip
				key={attachmentKey(attachment)}
				icon={isOn ? Check : look.icon}
				isPressed={isOn}
				title={look.refusal || look.name}
				disabled={Boolean(look.refusal) || (isFull && !isOn)}
				onClick={() => onToggle(attachment)}
			>
				<span className="truncate">{look.name}</span>
			</Chip>
		);
	};
	// Used as both name and tooltip; whether the row is open is told by `aria-expanded`, so the
	// words stay the same.
	const expandLabel = t("chat.harness.attach.pickSummaries");
	return (
		<li>
			<div role="group" aria-label={title}>
				<div className="cluster">
					<BareIconButton
						icon={isExpanded ? ChevronDown : ChevronRight}
						label={expandLabel}
						title={expandLabel}
						aria-expanded={isExpanded}
						onClick={onExpand}
					/>
					<span className="grow">
						<span dir="auto" className="truncate block" title={title}>
							{title}
						</span>
						<span className="block text-xs text-faint">{dayOf(note.updatedAt, i18n.language)}</span>
					</span>
				</div>
				<div className="parts">
					{(["note", "summary", "transcript"] as const).map((part) =>
						toggle(
							{ ...of, part },
							{ icon: partIcons[part], name: t(`chat.harness.attach.${part}`), refusal: refusals[part] },
						),
					)}
				</div>
				{isExpanded && brews && (
					<div className="parts">
						{brews.length === 0 && (
							<span className="muted small">{t("chat.harness.attach.noSummaries")}</span>
						)}
						{brews.map(({ id: brewId, action_name, created_at }) =>
							toggle(
								{ ...of, part: "summary", brewId, ...(action_name && { label: action_name }) },
								{
									icon: Coffee,
									name: [action_name, dayOf(created_at, i18n.language)].filter(Boolean).join(" · "),
									refusal: hasAllSummaries && t("chat.harness.attach.coveredByAll"),
									isCovered: hasAllSummaries,
								},
							),
						)}
					</div>
				)}
			</div>
		</li>
	);
}
