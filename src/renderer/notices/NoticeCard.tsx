import "#renderer/ui/close.css";
import "./notices.css";
import { X } from "lucide-react";
import { type ComponentPropsWithRef, type ReactNode, useEffect } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Icon, Mark } from "#renderer/ui/Icon.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { tellUnseen } from "./tellUnseen.ts";

interface NoticeFrameProps extends ComponentPropsWithRef<"section"> {
	isShown: boolean;
}
/** Off the window's edge until it is shown. */
export const NoticeFrame = ({ isShown, className, ...rest }: NoticeFrameProps) => (
	<div className="notice-page">
		<section
			role="status"
			{...rest}
			data-shown={isShown || undefined}
			inert={!isShown}
			className={classes("notice", className)}
		/>
	</div>
);

interface NoticeCardProps {
	isShown: boolean;
	title: string;
	body: string;
	/** The one main action. */
	action: ReactNode;
	/** None for a notice that can't be closed. */
	onClose?: () => void;
}
/** One thing to know, with one thing to do about it. */
export function NoticeCard({ isShown, title, body, action, onClose }: NoticeCardProps) {
	const { t } = useTranslation();
	useEffect(() => {
		if (isShown) tellUnseen(title, body);
	}, [isShown, title, body]);
	// On macOS the window lets clicks pass through until the pointer is on the card.
	const takeClicks = (isOver: boolean) => () =>
		inBackground(logger, "Taking clicks", async () => bridge.setNotificationInteractivity(isOver));
	return (
		<NoticeFrame isShown={isShown} onPointerEnter={takeClicks(true)} onPointerLeave={takeClicks(false)}>
			<span className="tile">
				<Mark size={22} />
			</span>
			<div className="grow min-w-0">
				<b className="line-clamp-2">{title}</b>
				<p className="line-clamp-3">{body}</p>
			</div>
			{action}
			{onClose && (
				<button type="button" className="corner-close" aria-label={t("common.close")} onClick={onClose}>
					<Icon of={X} size="sm" />
				</button>
			)}
		</NoticeFrame>
	);
}
