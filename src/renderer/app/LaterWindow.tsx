import "#renderer/panel/frame.css";
import "#renderer/panel/status/statusBar.css";
import "#renderer/panel/title/titleBar.css";
import { useTranslation } from "react-i18next";
import { Mark } from "#renderer/ui/Icon.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { getCachedPlatform } from "./platform.ts";
import { WindowControls } from "./WindowControls.tsx";

/** A window that can be moved and closed, and says that the rest of it is still to come. */
export default function LaterWindow() {
	const { t } = useTranslation();
	return (
		<div className="window">
			<header className="titlebar [-webkit-app-region:drag]">
				<div>
					<Mark />
					<span className="name">{t("common.appName")}</span>
				</div>
				<span />
				<div>{getCachedPlatform() !== "darwin" && <WindowControls showMaximize={false} />}</div>
			</header>
			<main className="sheet grid place-items-center">
				<EmptyState title={t("common.nextVersion")} />
			</main>
			<footer className="statusbar" />
		</div>
	);
}
