/*
 * Draws the draggable strip above the first-run pages. Its quit button merely opens a dialog, and
 * the bridge is told to quit once that dialog is confirmed. The platform's layout flag decides
 * which end the button takes and what stands at the other.
 */
import { CircleX } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { WindowControls } from "#renderer/windows/WindowControls.tsx";
import { SupportMenu } from "./SupportMenu.tsx";

/** Moves the window, and is a way out for whoever doesn't want to go on. */
export function OnboardingTitleBar({ hasSupport }: { hasSupport: boolean }) {
	const { t } = useTranslation();
	// With this flag off the support menu isn't drawn, even when `hasSupport` is true.
	const { useMacTitleBarLayout: isMac } = usePlatformCapabilities().capabilities.ui;
	const [isAsking, setIsAsking] = useState(false);
	// Built once and placed in one of the two layouts below.
	const quit = (
		<IconButton
			look="quiet-danger"
			icon={CircleX}
			label={t("titleBar.quitTitle")}
			onClick={() => setIsAsking(true)}
		/>
	);
	// A drag region swallows clicks to move the window, so button groups have to opt out of it.
	const group = "flex items-center gap-0.5 px-3 [-webkit-app-region:no-drag]";
	return (
		<header className="flex h-12 items-center justify-between [-webkit-app-region:drag]">
			{isMac ? <span /> : <div className={group}>{quit}</div>}
			{isMac ? (
				<div className={group}>
					{hasSupport && <SupportMenu />}
					{quit}
				</div>
			) : (
				<WindowControls />
			)}
			<ConfirmDialog
				open={isAsking}
				onClose={() => setIsAsking(false)}
				title={t("titleBar.quitConfirmTitle")}
				description={t("titleBar.quitConfirmDescription")}
				variant="destructive"
				confirmText={t("titleBar.quit")}
				cancelText={t("titleBar.cancel")}
				onConfirm={() => void bridge.appQuit().catch(() => {})} // it may end before it answers
			/>
		</header>
	);
}
