/*
 * Draws a button for each view of RAIL that the conditions admit, then the caller's children and
 * the settings button. A press changes the panel store, from which the rail reads back the current
 * view to mark it.
 */
import "./sidebar.css";
import { Settings } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { announce } from "#renderer/ui/announce.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import { panel, usePanel } from "#renderer/windows/panelStore.ts";
import { isViewAdmitted, RAIL, type ViewConditions } from "./views.ts";

interface SidebarProps {
	/**
	 * Must be the ones the window itself uses, or the rail would offer views that the window
	 * leaves again at once.
	 */
	conditions: ViewConditions;
	/** Without room for it: the keyboard must not get lost in it either. */
	isHidden: boolean;
	/** Above the settings. */
	children?: ReactNode;
}
/** The rail of views. */
export function Sidebar({ conditions, isHidden, children }: SidebarProps) {
	const { t } = useTranslation();
	// Selects just the view, so opening the search or the settings doesn't render the rail again.
	const current = usePanel((state) => state.view);
	return (
		<nav className="rail" aria-label={t("sidebar.views")} inert={isHidden}>
			{RAIL.filter(({ view }) => isViewAdmitted(view, conditions)).map(({ view, label, icon }) => (
				<Tooltip key={view} content={t(`sidebar.${label}`)} side="right">
					<button
						type="button"
						aria-label={t(`sidebar.${label}`)}
						aria-current={view === current ? "page" : undefined}
						onClick={() => {
							// The focus doesn't move into the new view, so a screen reader would
							// notice nothing without the announcement that follows.
							panel.show(view);
							announce(t(`sidebar.${label}`)); // the button keeps the keyboard
						}}
					>
						<Icon of={icon} size="lg" />
					</button>
				</Tooltip>
			))}
			<span className="push" />
			{children}
			<Tooltip
				content={t("sidebar.settings")}
				shortcut={formatHotkeyLabel("CommandOrControl+,")}
				side="right"
			>
				<button type="button" aria-label={t("sidebar.settings")} onClick={() => panel.openSettings()}>
					<Icon of={Settings} size="lg" />
				</button>
			</Tooltip>
		</nav>
	);
}
