/*
 * Shows the permission list as a wizard page and lets the user go on once the microphone is
 * granted or can't be used at all. The state of the microphone and of accessibility comes from the
 * parent, while system audio is read by a hook here and has no say in whether "Next" is enabled.
 */
import { ArrowRight } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { ACCESSIBILITY_SKIPPED_KEY, areRequiredPermissionsMet } from "#renderer/dictation/permissionRules.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { OnboardingDownloadNotice } from "./OnboardingDownloadNotice.tsx";
import { PermissionList } from "./permissions/PermissionList.tsx";
import type { Permissions } from "./permissions/usePermissions.ts";
import { useSystemAudioPermission } from "./permissions/useSystemAudioPermission.ts";

interface PermissionsStepProps {
	permissions: Permissions;
	back: ReactNode;
	onNext: () => void;
}
export function PermissionsStep({ permissions, back, onNext }: PermissionsStepProps) {
	const { t } = useTranslation();
	// Also picks the description: without accessibility to ask for, the text speaks of the
	// microphone alone.
	const { showAccessibility } = usePlatformCapabilities().capabilities.permissions;
	const systemAudio = useSystemAudioPermission();
	const { micPermissionGranted, isMicUnusable, accessibilityPermissionGranted } = permissions;
	const goOn = () => {
		// Accessibility doesn't hold back "Next", so going on without it counts as skipping it.
		// Where it isn't shown, there was nothing to skip and nothing is stored.
		const isSkipped = showAccessibility && !accessibilityPermissionGranted;
		// Stored before `onNext`, so that whatever comes next can already read it.
		if (isSkipped) localStorage.setItem(ACCESSIBILITY_SKIPPED_KEY, "true");
		onNext();
	};
	return (
		<WizardFrame
			title={t("onboarding.permissions.title")}
			description={t(`onboarding.permissions.${showAccessibility ? "requiredForApp" : "microphoneRequired"}`)}
			notice={<OnboardingDownloadNotice />}
			back={back}
			next={
				<Button
					look="primary"
					// Without a microphone there are still notes, chat and everything else.
					disabled={!areRequiredPermissionsMet(micPermissionGranted) && !isMicUnusable}
					onClick={goOn}
				>
					{t("common.next")}
					<Icon of={ArrowRight} size="sm" />
				</Button>
			}
		>
			<PermissionList permissions={permissions} systemAudio={systemAudio} />
		</WizardFrame>
	);
}
