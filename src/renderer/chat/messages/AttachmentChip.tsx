/*
 * Shows an attachment as a chip with the icon of its part and its name. Questions already sent use
 * it without onRemove, which leaves out the button.
 */
import "#renderer/ui/chip.css";
import "#renderer/ui/close.css";
import { Captions, Coffee, FileText, type LucideIcon, Radio, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { ChatAttachment } from "#types/chat.ts";

/**
 * Typed as a Record over the parts, so a new part doesn't compile until it has an icon.
 */
export const partIcons: Record<ChatAttachment["part"], LucideIcon> = {
	note: FileText,
	summary: Coffee,
	transcript: Captions,
	live: Radio,
};

interface AttachmentChipProps {
	attachment: ChatAttachment;
	/** With it the chip has a way off. */
	onRemove?: () => void;
	/**
	 * The button shows nothing but an icon, so this is its name for screen readers.
	 */
	removeLabel?: string;
}
/** A part of a note that the agent reads first. */
export function AttachmentChip({ attachment, onRemove, removeLabel }: AttachmentChipProps) {
	const { t } = useTranslation();
	const { part, title, label } = attachment;
	const name = label ? `${title} · ${label}` : title;
	// The other parts build their key: summary looks up chat.harness.attach.summary, so each needs
	// a text there.
	const kind = t(part === "live" ? "chat.live.panel.attached" : `chat.harness.attach.${part}`);
	return (
		<span className="chip cursor-default" title={`${name} · ${kind}`}>
			<Icon of={partIcons[part]} size="sm" />
			<span className="truncate">{name}</span>
			{onRemove && (
				<button type="button" className="chip-x" aria-label={removeLabel} onClick={onRemove}>
					<Icon of={X} size="sm" />
				</button>
			)}
		</span>
	);
}
