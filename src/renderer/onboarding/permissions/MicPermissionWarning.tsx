/*
 * Draws a warning banner with the reason why the microphone couldn't be had, and buttons that call
 * back to whoever drew it; it opens no settings itself. On Linux the button for privacy settings
 * is left out.
 */
import { TriangleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Banner } from "#renderer/ui/Places.tsx";

const MESSAGES = { darwin: "macos", win32: "windows", linux: "linux" } as const;

interface MicPermissionWarningProps {
	/**
	 * Empty text gives way to a general message for the platform, on darwin the one under `macos`.
	 */
	error: string;
	onOpenSoundSettings: () => void;
	onOpenPrivacySettings: () => void;
}
/** The way to the system's settings, after a request for the microphone has failed. */
export function MicPermissionWarning(props: MicPermissionWarningProps) {
	const { t } = useTranslation();
	const platform = getCachedPlatform();
	return (
		<Banner
			icon={TriangleAlert}
			tone="warning"
			actions={
				<>
					<Button size="sm" onClick={props.onOpenSoundSettings}>
						{t("hooks.permissions.warning.soundLabel")}
					</Button>
					{platform !== "linux" && (
						<Button size="sm" onClick={props.onOpenPrivacySettings}>
							{t("hooks.permissions.warning.privacyLabel")}
						</Button>
					)}
				</>
			}
		>
			{props.error || t(`hooks.permissions.warning.messages.${MESSAGES[platform]}`)}
		</Banner>
	);
}
