/*
 * Guides somebody through an update that has to be done by hand: a line of instructions, the
 * command to copy if the plan has one, and the release notes folded away. The caller owns the plan
 * and whether the dialog is open; nothing is kept here, and closing is only asked for through
 * `onOpenChange`. Copying goes through the bridge, and the footer's copy button closes the dialog
 * only once that has succeeded.
 */
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { CopyableSnippet } from "#renderer/ui/CopyableSnippet.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { Fold } from "#renderer/ui/Fold.tsx";
import type { ManualUpdatePlan } from "#types/updates.ts";
import { settle } from "#utils/lib/settle.ts";
import { ReleaseNotes } from "./ReleaseNotes.tsx";

/**
 * The plan's `kind` picks the text only when there is a command. A plan with a missing or empty
 * command reads `none`, whatever its kind.
 */
const INSTRUCTIONS = {
	command: "updateNotification.manual.instructions",
	download: "updateNotification.manual.instructionsLinux",
	none: "updateNotification.manual.instructionsNoCommand",
} as const;

interface ManualUpdateDialogProps {
	open: boolean;
	onOpenChange: (isOpen: boolean) => void;
	plan: ManualUpdatePlan | null;
}
/** How to install a new version by hand. */
export function ManualUpdateDialog({ open, onOpenChange, plan }: ManualUpdateDialogProps) {
	const { t } = useTranslation();
	const command = plan?.command;
	// Notes of nothing but spaces become "", which is falsy, so no empty fold is drawn.
	const releaseNotes = plan?.releaseNotes?.trim();
	const close = () => onOpenChange(false);
	/** False leaves the command there to be selected by hand. */
	const copy = async (): Promise<boolean> => {
		const request = command && bridge.writeClipboard(command);
		return Boolean(request && (await settle(request)).success);
	};

	return (
		<Dialog
			isOpen={open}
			onClose={close}
			title={t("updateNotification.manual.title")}
			description={t("updateNotification.manual.message", { version: plan?.version ?? "" })}
			className="w-120 grid-cols-[minmax(0,1fr)]"
			footer={
				<>
					<Button look={command ? "plain" : "primary"} onClick={close}>
						{t("updateNotification.manual.later")}
					</Button>
					{command && (
						<Button
							look="primary"
							data-first-focus
							onClick={() => void copy().then((isDone) => isDone && close())}
						>
							{t("updateNotification.manual.copy")}
						</Button>
					)}
				</>
			}
		>
			<p>{t(INSTRUCTIONS[command ? plan.kind : "none"])}</p>
			{command && (
				<div>
					<CopyableSnippet code={command} copyLabel={t("updateNotification.manual.copy")} />
				</div>
			)}
			{releaseNotes && (
				<Fold title={t("updateNotification.manual.whatsNew")}>
					<div className="mt-2">
						<ReleaseNotes text={releaseNotes} />
					</div>
				</Fold>
			)}
		</Dialog>
	);
}
