/*
 * Lays out a card for each permission that the platform's capabilities name, with the microphone
 * always first, and below them the banners for what went wrong. State and requests come from the
 * two hook results in the props; this code holds none of its own. A press on a card calls into
 * them, and the changed result draws the card as granted or brings up a banner.
 */
import { Accessibility, Mic, Volume2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { MicPermissionWarning } from "./MicPermissionWarning.tsx";
import { PasteToolsInfoCard } from "./PasteToolsInfoCard.tsx";
import { PermissionCard } from "./PermissionCard.tsx";
import type { Permissions } from "./usePermissions.ts";
import type { SystemAudioPermission } from "./useSystemAudioPermission.ts";

interface PermissionListProps {
	permissions: Permissions;
	systemAudio: SystemAudioPermission;
	/** Where it asks for the first time, it says more. */
	texts?: "onboarding.permissions" | "settingsPage.permissions";
}
/** What this platform has to allow, and what stands in the way. */
export function PermissionList(props: PermissionListProps) {
	const { permissions, systemAudio, texts = "onboarding.permissions" } = props;
	const { t } = useTranslation();
	const shown = usePlatformCapabilities().capabilities.permissions;
	// The set of texts also decides how much is said: the accessibility card has its badge and its
	// hint only during onboarding.
	const isFirstTime = texts === "onboarding.permissions";
	const { micPermissionGranted, micPermissionError, pasteToolsInfo } = permissions;
	// Builds the keys from the set and the name, such as
	// `settingsPage.permissions.microphoneTitle`, so both sets need the same endings for the cards
	// shown.
	const card = (name: "microphone" | "accessibility" | "systemAudio") => ({
		title: t(`${texts}.${name}Title`),
		description: t(`${texts}.${name}Description`),
		buttonText: t(`${texts}.grantAccess`),
	});
	// The microphone banner goes as soon as access is granted, even if an old error is still
	// there. The paste card waits for a result that says `false`: while `pasteToolsInfo` is null
	// nothing is drawn, so its text for a running first check doesn't appear here.
	return (
		<div className="grid gap-3">
			<div className="panel">
				<PermissionCard
					{...card("microphone")}
					icon={Mic}
					granted={micPermissionGranted}
					onRequest={() => void permissions.requestMicPermission()}
				/>
				{shown.showAccessibility && (
					<PermissionCard
						{...card("accessibility")}
						icon={Accessibility}
						granted={permissions.accessibilityPermissionGranted}
						onRequest={() => void permissions.requestAccessibilityPermission()}
						badge={isFirstTime ? t("onboarding.permissions.recommended") : undefined}
						hint={isFirstTime && permissions.accessibilityTroubleshooting && <Troubleshooting />}
					/>
				)}
				{shown.showSystemAudioGrant && (
					<PermissionCard
						{...card("systemAudio")}
						icon={Volume2}
						granted={systemAudio.granted}
						onRequest={() => void systemAudio.request()}
						badge={t(`${texts}.optional`)}
						hint={systemAudio.error}
					/>
				)}
			</div>
			{!micPermissionGranted && micPermissionError && (
				<MicPermissionWarning
					error={micPermissionError}
					onOpenSoundSettings={() => void permissions.openSoundInputSettings()}
					onOpenPrivacySettings={() => void permissions.openMicPrivacySettings()}
				/>
			)}
			{shown.showPasteToolsDiagnostics && pasteToolsInfo?.available === false && (
				<PasteToolsInfoCard
					pasteToolsInfo={pasteToolsInfo}
					isChecking={permissions.isCheckingPasteTools}
					onCheck={() => void permissions.checkPasteToolsAvailability()}
				/>
			)}
		</div>
	);
}

/**
 * A build without a support address shows the advice alone, without a link.
 */
function Troubleshooting() {
	const { t } = useTranslation();
	const { supportEmail } = bridge.getBuildSettings();
	return (
		<>
			{t("onboarding.permissions.accessibilityTroubleshooting")}{" "}
			{supportEmail && (
				<LinkButton onClick={() => void bridge.openExternal(`mailto:${supportEmail}`)}>
					{supportEmail}
				</LinkButton>
			)}
		</>
	);
}
