/*
 * Draws one permission as a row: its own icon, the hint and the button while it is missing, a
 * check mark once it is granted. The caller holds `granted` and does the asking. When that turns
 * true while the row is on screen, the change is announced and the keyboard focus is saved.
 */
import "#renderer/ui/rows.css";
import { Check, type LucideIcon } from "lucide-react";
import { type ReactNode, useEffect, useId, useRef } from "react";
import { useTranslation } from "react-i18next";
import { announce } from "#renderer/ui/announce.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";

interface PermissionCardProps {
	icon: LucideIcon;
	title: string;
	description: string;
	granted: boolean;
	onRequest: () => void;
	buttonText: string;
	badge?: string;
	/** What to do when the button doesn't help. */
	hint?: ReactNode;
}
export function PermissionCard(props: PermissionCardProps) {
	const { icon, title, description, granted, onRequest, buttonText, badge, hint } = props;
	const { t } = useTranslation();
	const id = useId();
	const card = useRef<HTMLDivElement>(null);
	// Starts with the first value, so a permission that was there from the beginning is neither
	// announced nor focused.
	const wasGranted = useRef(granted);
	const grantedText = t("onboarding.permissions.granted");
	// Acts on the step from false to true. The old value is overwritten last, since both checks
	// above it still need it; a new `grantedText` alone therefore announces nothing.
	useEffect(() => {
		if (granted && !wasGranted.current) announce(grantedText);
		// The button that was pressed is gone: the keyboard goes on from here, not from the top.
		if (granted && !wasGranted.current && document.activeElement === document.body) card.current?.focus();
		wasGranted.current = granted;
	}, [granted, grantedText]);
	// The negative tabIndex lets the effect focus the row without making it a stop for the Tab
	// key.
	return (
		<div ref={card} tabIndex={-1} className="setting outline-none">
			<div className="flex items-center gap-3.5">
				<span
					className={classes(
						"grid size-9 shrink-0 place-items-center rounded-md",
						granted ? "bg-success-soft text-success" : "bg-background text-muted",
					)}
				>
					<Icon of={granted ? Check : icon} size="lg" />
					{granted && <span className="visually-hidden">{grantedText}</span>}
				</span>
				<div className="min-w-0">
					<span className="flex flex-wrap items-center gap-x-2">
						<b id={id} className="font-semibold">
							{title}
						</b>
						{badge && <Badge>{badge}</Badge>}
					</span>
					<small>{description}</small>
					{!granted && hint && <small className="mt-1 text-warning!">{hint}</small>}
				</div>
			</div>
			{!granted && (
				<Button size="sm" aria-describedby={id} onClick={onRequest}>
					{buttonText}
				</Button>
			)}
		</div>
	);
}
