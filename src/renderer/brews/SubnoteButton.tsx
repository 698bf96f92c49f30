import { CornerDownRight } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Button, type ButtonProps } from "#renderer/ui/Button.tsx";
import type { NoteBrew, NoteItem } from "#types/store.ts";

/** Notes made from summaries of the open one. */
export interface SubnoteOffer {
	onAddAsSubnote: (brew: NoteBrew) => void;
	/** False: the open note is three levels deep. */
	subnoteAllowed: boolean;
	subnoteByBrewId: ReadonlyMap<number, Pick<NoteItem, "id" | "title">>;
	onOpenSubnote: (noteId: number) => void;
}
type SubnoteButtonProps = SubnoteOffer &
	Pick<ButtonProps, "look" | "size"> & {
		brew: NoteBrew;
		hasIcon?: boolean;
		onDone?: () => void;
	};
/** Makes a sub note from a summary, or leads to the one that was made. */
export function SubnoteButton(props: SubnoteButtonProps) {
	const { brew, hasIcon, onDone, look, size } = props;
	const { t } = useTranslation();
	const existing = props.subnoteByBrewId.get(brew.id);
	const title = existing && t("notes.brews.subnoteChip", { title: existing.title });
	const press = () => {
		if (existing) props.onOpenSubnote(existing.id);
		else props.onAddAsSubnote(brew);
		onDone?.();
	};
	return (
		// Around the button, since one that is off feels no pointer
		<span
			className="inline-flex min-w-0 max-w-56"
			title={title ?? (props.subnoteAllowed ? undefined : t("notes.brews.subnoteDepthCap"))}
		>
			<Button
				look={look}
				size={size}
				icon={hasIcon ? CornerDownRight : undefined}
				className="min-w-0"
				disabled={!existing && !props.subnoteAllowed}
				// The second half of a double click would leave for the sub note that the first has made
				onClick={({ detail }) => detail < 2 && press()}
			>
				<span className="truncate">{title ?? t("notes.brews.addAsSubnote")}</span>
			</Button>
		</span>
	);
}
