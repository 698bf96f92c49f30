/*
 * Asks the main process once whether the application has just been migrated and, if so, opens a
 * dialog in which the permissions can be granted again. The permission hooks feed the list in the
 * dialog, and both buttons close it before they report the choice to the main process.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { areRequiredPermissionsMet } from "#renderer/dictation/permissionRules.ts";
import { PermissionList } from "#renderer/onboarding/permissions/PermissionList.tsx";
import { usePermissions } from "#renderer/onboarding/permissions/usePermissions.ts";
import { useSystemAudioPermission } from "#renderer/onboarding/permissions/useSystemAudioPermission.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { AlertDialog, Dialog } from "#renderer/ui/Dialog.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** macOS takes a renamed application for a new one, and forgets what the old one was allowed. */
export function PostMigrationDialog() {
	const [isOpen, setIsOpen] = useState(false);
	// Stays closed until the answer is there, and also if asking fails.
	useEffect(() => {
		inBackground(logger, "Looking for a migration", async () =>
			setIsOpen((await bridge.getPostMigrationState()).justMigrated),
		);
	}, []);
	// Mounted only while open: the hooks inside check permissions and, on macOS, poll for them,
	// which shouldn't happen without the dialog.
	return isOpen && <WelcomeBack onClose={() => setIsOpen(false)} />;
}

function WelcomeBack({ onClose }: { onClose: () => void }) {
	const { t } = useTranslation();
	// usePermissions reports refusals through this alert, so it is rendered next to the dialog
	// below.
	const { alertDialog, showAlertDialog, hideAlertDialog } = useDialogs();
	const permissions = usePermissions(showAlertDialog);
	const systemAudio = useSystemAudioPermission();
	// Takes the call to make and returns the click handler. Closing comes first, so a slow or
	// failing mark doesn't hold the dialog open. Closing it by other means than the buttons marks
	// nothing.
	const end = (mark: () => Promise<void>) => () => {
		onClose();
		inBackground(logger, "Marking the migration", mark);
	};
	return (
		<>
			<Dialog
				isOpen
				onClose={onClose}
				title={t("postMigration.title")}
				description={t("postMigration.description")}
				footer={
					<>
						<Button onClick={end(bridge.markBundleMigrationDismissed)}>
							{t("postMigration.remindLater")}
						</Button>
						<Button
							look="primary"
							disabled={!areRequiredPermissionsMet(permissions.micPermissionGranted)}
							onClick={end(bridge.markBundleMigrated)}
						>
							{t("postMigration.done")}
						</Button>
					</>
				}
			>
				<PermissionList permissions={permissions} systemAudio={systemAudio} />
			</Dialog>
			<AlertDialog {...alertDialog} onClose={hideAlertDialog} />
		</>
	);
}
