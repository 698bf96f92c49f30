import "./windowControls.css";
import { Copy, type LucideIcon, Minus, Square, X } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";

const POLL_MS = 1000;

/** Minimise, maximise and close, for title bars that a page draws itself. macOS draws its own. */
export function WindowControls({ showMaximize = true }: { showMaximize?: boolean }) {
	const { t } = useTranslation();
	const [isMaximized, setIsMaximized] = useState(false);
	const ask = useCallback(() => {
		// A window that closes no longer answers; the last state stays.
		bridge.windowIsMaximized().then(setIsMaximized, () => {});
	}, []);
	useEffect(() => {
		ask();
		const timer = setInterval(ask, POLL_MS); // the desktop can maximise a window without telling its page
		return () => clearInterval(timer);
	}, [ask]);

	useEffect(() => {
		document.documentElement.toggleAttribute("data-maximized", isMaximized);
	}, [isMaximized]);

	const button = (label: string, icon: LucideIcon, press: () => unknown) => (
		<Tooltip content={label} side="bottom">
			<button type="button" aria-label={label} onClick={() => press()}>
				<Icon of={icon} size={icon === Copy || icon === Square ? "sm" : "md"} />
			</button>
		</Tooltip>
	);
	return (
		<div className="window-controls [-webkit-app-region:no-drag]">
			{button(t("windowControls.minimize"), Minus, () => bridge.windowMinimize())}
			{showMaximize &&
				button(
					t(isMaximized ? "windowControls.restore" : "windowControls.maximize"),
					isMaximized ? Copy : Square,
					() => bridge.windowMaximize().then(ask),
				)}
			{button(t("windowControls.close"), X, () => bridge.windowClose())}
		</div>
	);
}
