import { Check } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { SettingRow } from "#renderer/ui/Rows.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";

const PERMISSIONS = {
	microphone: {
		isGranted: async () => (await bridge.checkMicrophoneAccess()).granted,
		ask: async () => bridge.requestMicrophoneAccess(),
	},
	accessibility: {
		isGranted: async () => bridge.checkAccessibilityPermission(true),
		ask: async () => bridge.promptAccessibilityPermission(),
	},
	systemAudio: {
		isGranted: async () => (await bridge.checkSystemAudioAccess()).granted,
		ask: async () => bridge.requestSystemAudioAccess(),
	},
};
type Permission = keyof typeof PERMISSIONS;
const NAMES = Object.keys(PERMISSIONS) as Permission[];

/** macOS takes a renamed application for a new one, and forgets what the old one was allowed. */
export function PostMigrationDialog() {
	const { t } = useTranslation();
	const [isOpen, setIsOpen] = useState(false);
	const [granted, setGranted] = useState<Partial<Record<Permission, boolean>>>({});
	const check = useCallback(async () => {
		const answers = await Promise.all(NAMES.map((name) => PERMISSIONS[name].isGranted()));
		setGranted(Object.fromEntries(NAMES.map((name, index) => [name, answers[index] === true])));
	}, []);
	useEffect(() => {
		inBackground(logger, "Looking for a migration", async () => {
			if (!(await bridge.getPostMigrationState()).justMigrated) return;
			setIsOpen(true);
			await check();
		});
	}, [check]);
	useEffect(() => {
		if (!isOpen) return;
		const look = () => inBackground(logger, "Checking permissions", check);
		addEventListener("focus", look); // back from the system's settings
		return () => removeEventListener("focus", look);
	}, [isOpen, check]);

	const end = (mark: () => Promise<void>) => () => {
		setIsOpen(false);
		inBackground(logger, "Marking the migration", mark);
	};
	const grant = (name: Permission) => () =>
		inBackground(logger, "Asking for a permission", async () => {
			await PERMISSIONS[name].ask();
			await check();
		});
	return (
		<Dialog
			isOpen={isOpen}
			onClose={() => setIsOpen(false)}
			title={t("postMigration.title")}
			description={t("postMigration.description")}
			footer={
				<>
					<Button onClick={end(bridge.markBundleMigrationDismissed)}>{t("postMigration.remindLater")}</Button>
					<Button look="primary" disabled={!granted.microphone} onClick={end(bridge.markBundleMigrated)}>
						{t("postMigration.done")}
					</Button>
				</>
			}
		>
			<div className="panel">
				{NAMES.map((name) => (
					<SettingRow
						key={name}
						label={t(`onboarding.permissions.${name}Title`)}
						description={t(`onboarding.permissions.${name}Description`)}
					>
						{granted[name] ? (
							<Icon of={Check} className="text-success" />
						) : (
							<Button size="sm" onClick={grant(name)}>
								{t("onboarding.permissions.grant")}
							</Button>
						)}
					</SettingRow>
				))}
			</div>
		</Dialog>
	);
}
