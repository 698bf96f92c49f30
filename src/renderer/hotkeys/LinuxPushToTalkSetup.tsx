/*
 * Shows a warning with a command to copy when push-to-talk isn't available, and renders nothing
 * when it is; the caller decides which, as no check is made here.
 */
import { TriangleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { INPUT_GROUP_COMMAND } from "#config/pasteGuides.ts";
import { CopyableSnippet } from "#renderer/ui/CopyableSnippet.tsx";
import { Banner } from "#renderer/ui/Places.tsx";

/**
 * Common start of the translation keys below: `linuxPttSetupTitle` is looked up as
 * "settingsPage.general.hotkey.linuxPttSetupTitle".
 */
const text = "settingsPage.general.hotkey";

/** How to let the application hear that a key is held, where it isn't allowed to. */
export function LinuxPushToTalkSetup({ isAvailable }: { isAvailable: boolean }) {
	const { t } = useTranslation();
	if (isAvailable) return null;
	return (
		<div className="px-4 pb-4">
			<Banner icon={TriangleAlert} tone="warning">
				<div className="grid gap-1.5">
					<b className="font-semibold">{t(`${text}.linuxPttSetupTitle`)}</b>
					{t(`${text}.linuxPttSetupDescription`)}
					<CopyableSnippet code={INPUT_GROUP_COMMAND} />
					<span className="text-muted">{t(`${text}.linuxPttSetupNote`)}</span>
				</div>
			</Banner>
		</div>
	);
}
