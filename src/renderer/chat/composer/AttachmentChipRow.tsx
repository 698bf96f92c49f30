/*
 * Draws a removable chip for each attachment other than a live call, and nothing at all if none is
 * left to draw. The list belongs to the parent: a removal hands it a new array.
 */
import { useTranslation } from "react-i18next";
import { AttachmentChip } from "#renderer/chat/messages/AttachmentChip.tsx";
import type { ChatAttachment } from "#types/chat.ts";
import { attachmentKey } from "#utils/chat/attachments.ts";
import { focusChatInput } from "./focusChatInput.ts";

interface AttachmentChipRowProps {
	attachments: readonly ChatAttachment[];
	onChange: (attachments: ChatAttachment[]) => void;
	disabled: boolean;
}
/** What is attached, but for a live call, which stands beside the field. */
export function AttachmentChipRow({ attachments, onChange, disabled }: AttachmentChipRowProps) {
	const { t } = useTranslation();
	const shown = attachments.filter(({ part }) => part !== "live");
	if (shown.length === 0) return null;
	const remove = (removed: ChatAttachment) => {
		// Filters the full list, not `shown`, or removing a note would detach the live call too.
		// The comparison is by identity, so `removed` must be an object from `attachments`.
		onChange(attachments.filter((other) => other !== removed));
		focusChatInput(); // the button goes
	};
	return (
		<div className="attached">
			{shown.map((attachment) => (
				<AttachmentChip
					key={attachmentKey(attachment)}
					attachment={attachment}
					onRemove={disabled ? undefined : () => remove(attachment)}
					removeLabel={t("chat.harness.attach.remove", { title: attachment.title })}
				/>
			))}
		</div>
	);
}
