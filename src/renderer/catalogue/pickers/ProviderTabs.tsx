/*
 * Shows providers as one row of segments, each with an icon, a name and notes such as why it is
 * disabled. The parent holds the choice: a press only calls `onSelect`, and the row changes once a
 * new `selectedId` comes back. After that the row scrolls just far enough to show the chosen
 * segment.
 */
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { ProviderIcon } from "./ProviderIcon.tsx";

export interface ProviderTab {
	id: string;
	name: string;
	recommended?: boolean;
	disabled?: boolean;
	disabledLabel?: string;
}
export interface ProviderTabsProps {
	providers: readonly ProviderTab[];
	selectedId: string;
	onSelect: (providerId: string) => void;
	/** In place of the provider's logo. */
	renderIcon?: (providerId: string) => ReactNode;
	/** Moves sideways where the row is too long. */
	scrollable?: boolean;
}
export function ProviderTabs({ providers, selectedId, onSelect, renderIcon, scrollable }: ProviderTabsProps) {
	const { t } = useTranslation();
	const row = useRef<HTMLDivElement>(null);

	// The chosen one must be in sight; only the row itself may move for that.
	useLayoutEffect(() => {
		const frame = row.current;
		// The id is escaped because it becomes part of a selector, where a quote or a backslash
		// would break the query.
		const chosen = frame?.querySelector<HTMLElement>(`[data-value="${CSS.escape(selectedId)}"]`);
		if (!frame || !chosen) return;
		// Offsets count from the nearest positioned ancestor, which is why the row has `relative`.
		const end = chosen.offsetLeft + chosen.offsetWidth;
		if (end > frame.scrollLeft + frame.clientWidth) frame.scrollLeft = end - frame.clientWidth;
		// With 300 px in view and a tab from 350 to 430, the line above scrolls to 130. This one
		// comes second so that a tab wider than the row shows its start, not its end.
		if (chosen.offsetLeft < frame.scrollLeft) frame.scrollLeft = chosen.offsetLeft;
	}, [selectedId]);

	return (
		<div
			ref={row}
			className={classes(
				"relative max-w-full min-w-0",
				scrollable && "scroll overflow-x-auto [&_button]:-outline-offset-2", // else it cuts the ring
			)}
		>
			<Segmented
				label={t("settingsPage.modelSelection.provider")}
				size="md"
				isChosenByPress // whoever chooses this computer has left their service
				value={selectedId}
				onChange={onSelect}
				segments={providers.map(({ id, name, recommended, disabled, disabledLabel }) => ({
					value: id,
					isDisabled: disabled,
					title: disabled ? disabledLabel : undefined,
					label: (
						<>
							{renderIcon ? renderIcon(id) : <ProviderIcon provider={id} className="size-4" />}
							{name}
							{recommended && <span className="text-xs text-primary">{t("common.recommended")}</span>}
							{disabled && disabledLabel && <span className="text-xs">{disabledLabel}</span>}
						</>
					),
				}))}
			/>
		</div>
	);
}
