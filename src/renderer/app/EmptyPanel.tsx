/*
 * Draws a window's title bar, with an empty rail, sheet and status bar beneath it.
 */
import { useTranslation } from "react-i18next";
import { getCachedPlatform } from "#hooks/app/platform.ts";
import { Mark } from "#renderer/ui/Icon.tsx";
import { WindowControls } from "./WindowControls.tsx";

/** The frame alone, until the views have moved in. */
export default function EmptyPanel() {
	const { t } = useTranslation();
	// On darwin the last div of the title bar stays empty, so the header has three children on
	// each platform. Elsewhere it holds the window controls.
	return (
		<div className="window">
			<header className="titlebar [-webkit-app-region:drag]">
				<div>
					<Mark />
					<span className="name">{t("common.appName")}</span>
				</div>
				<span />
				<div>{getCachedPlatform() !== "darwin" && <WindowControls />}</div>
			</header>
			<div className="stage">
				<nav className="rail" />
				<main className="sheet" />
			</div>
			<footer className="statusbar" />
		</div>
	);
}
