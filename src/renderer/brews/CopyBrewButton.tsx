/*
 * Copies a summary's text to the clipboard through the bridge and shows the outcome in the
 * button's own label for a while.
 */
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { announce } from "#renderer/ui/announce.ts";
import { Button, type ButtonProps } from "#renderer/ui/Button.tsx";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import type { NoteBrew } from "#types/store.ts";
import { settle } from "#utils/lib/settle.ts";
import { withoutEscapes } from "#utils/notes/markdown/withoutEscapes.ts";

const TOLD_MS = 2000;
type CopyBrewButtonProps = Pick<ButtonProps, "icon" | "look" | "size"> & {
	/** Null: it was deleted meanwhile. */
	brew: Pick<NoteBrew, "content"> | null;
};
/** Copies a summary as Markdown, and says itself how that went. */
export function CopyBrewButton({ brew, ...look }: CopyBrewButtonProps) {
	const { t } = useTranslation();
	// Null is the state of rest with the usual label; true says that it was copied, false that it
	// wasn't.
	const [isCopied, setCopied] = useMomentary<boolean | null>(null, TOLD_MS);
	const label = (copied: boolean) => t(copied ? "common.copied" : "controlPanel.history.couldNotCopyTitle");
	const copy = async () => {
		// The empty text is there for the type: without a summary the button is off.
		const { success } = await settle(bridge.writeClipboard(withoutEscapes(brew?.content ?? "")));
		setCopied(success);
		// The same words as on the button, for those who don't see its label change.
		announce(label(success));
	};
	return (
		<Button {...look} disabled={!brew} onClick={() => void copy()}>
			{isCopied === null ? t("notes.brews.copy") : label(isCopied)}
		</Button>
	);
}
