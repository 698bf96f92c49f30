/*
 * Shows the guide for one item of the Wayland checklist: its name as the title, then numbered
 * steps, each with the commands that can be copied. It runs nothing and keeps no state; the Done
 * button and the dialog itself both end in `onClose`.
 */
import { Terminal } from "lucide-react";
import { Button } from "#renderer/ui/Button.tsx";
import { CopyableSnippet } from "#renderer/ui/CopyableSnippet.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { useText } from "#renderer/ui/useText.ts";
import type { WaylandChecklistItem } from "#utils/settings/waylandChecklist.ts";

interface PasteGuideDialogProps {
	item: WaylandChecklistItem;
	onClose: () => void;
}
/** Step by step, what to type in a terminal. */
export function PasteGuideDialog({ item, onClose }: PasteGuideDialogProps) {
	const t = useText();
	// A name that is a plain string is shown as it is; otherwise its `text` is a key to translate.
	const { name, desc, steps } = item;
	// Steps count from 1, so index 0 is drawn as "1". A step without commands falls back to an
	// empty list and shows its words alone. Titles serve as keys and must differ within an item.
	return (
		<Dialog
			isOpen
			onClose={onClose}
			title={
				<span className="flex items-center gap-2">
					<Icon of={Terminal} />
					{typeof name === "string" ? name : t(name.text)}
				</span>
			}
			description={t(desc)}
			className="w-136 grid-cols-[minmax(0,1fr)]"
			footer={
				<Button look="primary" onClick={onClose}>
					{t("common.done")}
				</Button>
			}
		>
			<ol className="grid gap-5">
				{steps.map(({ title, desc: detail, cmds = [] }, index) => (
					<li key={title} className="flex gap-2">
						<span className="grid size-5 shrink-0 place-items-center rounded-full bg-primary-soft text-xs font-semibold text-primary">
							{index + 1}
						</span>
						<div className="grid min-w-0 grow gap-1.5">
							<b className="font-semibold">{t(title)}</b>
							{detail && <span className="text-sm text-muted">{t(detail)}</span>}
							{cmds.map(({ cmd, label }) => (
								<CopyableSnippet key={cmd} code={cmd} label={label} />
							))}
						</div>
					</li>
				))}
			</ol>
		</Dialog>
	);
}
