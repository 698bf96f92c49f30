/*
 * Lets the user pick what happens for a calendar event, either for that event alone or for the
 * series it belongs to. The button shows the mode in effect, while the check marks show what is
 * set at each level, so the two are computed separately. A choice calls one of the two callbacks
 * with its scope and the matching id, and the promise it returns keeps the button busy until it
 * settles. The component keeps no copy of the mode: a new one appears when the `event` prop
 * changes.
 */
import { Bell, ChevronDown, CircleOff, type LucideIcon, Mic, Repeat } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import type { CalendarCapture } from "#renderer/integrations/useCalendarCapture.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Menu, MenuGroup, MenuItem, MenuLine } from "#renderer/ui/Menu.tsx";
import type { CalendarCaptureMode, CalendarEventWithCaptureMode } from "#types/calendar.ts";
import {
	CAPTURE_MODES,
	DEFAULT_CAPTURE_MODE,
	resolveCaptureMode,
} from "#utils/integrations/calendarCaptureMode.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/**
 * The `Record` type makes the compiler demand an icon for each mode, so a mode added to the union
 * can't be forgotten here.
 */
const icons: Record<CalendarCaptureMode, LucideIcon> = { silent: CircleOff, prompt: Bell, auto: Mic };

interface CaptureModeMenuProps {
	event: CalendarEventWithCaptureMode;
	onSet: CalendarCapture["setMode"];
	onClear: CalendarCapture["clearMode"];
}
/** What one meeting does when it starts, and what its whole series does. */
export function CaptureModeMenu({ event, onSet, onClear }: CaptureModeMenuProps) {
	const { t } = useTranslation();
	const [isOpen, setIsOpen] = useState(false);
	// While this is true the menu can't be opened, but it can still close, because the open
	// handler combines the requested state with `!isSaving`.
	const [isSaving, setIsSaving] = useState(false);
	const { id, recurring_event_id: seriesId, capture_mode: mode } = event;
	// A series without a mark counts as having the default, so one of its items is always checked.
	const ofSeries = event.capture_mode_series ?? DEFAULT_CAPTURE_MODE;
	// Null means that the event follows its series, which checks the inherit item. An event
	// outside a series has nothing to follow, so without a mark the default is checked. The lookup
	// further down answers for the series scope only, so the mode named beside the inherit item is
	// what would apply if the event's own mark were cleared.
	const ofEvent = event.capture_mode_event ?? (seriesId ? null : DEFAULT_CAPTURE_MODE);
	/** Without a mark of its own: a declined meeting doesn't follow. */
	const inherited = resolveCaptureMode({ event, lookup: (scope) => scope === "series" && ofSeries });
	const nameOf = (one: CalendarCaptureMode) => t(`calendar.view.modes.${one}.label`);
	// The caller has already started the change; this only tracks it. `finally` ends the busy
	// state on success and failure alike and passes a rejection on, so `inBackground` still
	// receives it.
	const save = (change: Promise<boolean>) => {
		setIsSaving(true);
		inBackground(
			logger,
			"Marking a meeting",
			change.finally(() => setIsSaving(false)),
		);
	};
	return (
		<Menu
			label={t("calendar.view.modeMenu.label")}
			align="end"
			isOpen={isOpen}
			onOpenChange={(next) => setIsOpen(next && !isSaving)}
			trigger={
				<Button
					size="sm"
					look={mode === "silent" ? "quiet" : "plain"}
					icon={icons[mode]}
					isBusy={isSaving}
					aria-label={`${t("calendar.view.modeMenu.label")}: ${event.summary || t("calendar.view.untitledEvent")}`}
					aria-description={nameOf(mode)}
				>
					{nameOf(mode)}
					{event.capture_mode_source === "series" && <Icon of={Repeat} size="sm" />}
					<Icon of={ChevronDown} size="sm" />
				</Button>
			}
		>
			<MenuGroup label={t("calendar.view.scope.occurrence")}>
				{seriesId && (
					<MenuItem
						icon={Repeat}
						isChecked={ofEvent === null}
						description={t("calendar.view.scope.inheritDescription", { mode: nameOf(inherited.mode) })}
						onSelect={() => save(onClear("event", id))}
					>
						{t("calendar.view.scope.inherit")}
					</MenuItem>
				)}
				{CAPTURE_MODES.map((one) => (
					<MenuItem
						key={one}
						icon={icons[one]}
						isChecked={ofEvent === one}
						description={t(`calendar.view.modes.${one}.description`)}
						onSelect={() => save(onSet("event", id, one))}
					>
						{nameOf(one)}
					</MenuItem>
				))}
			</MenuGroup>
			{seriesId && (
				<>
					<MenuLine />
					<MenuGroup label={t("calendar.view.scope.series")}>
						{CAPTURE_MODES.map((one) => (
							<MenuItem
								key={one}
								icon={icons[one]}
								isChecked={ofSeries === one}
								onSelect={() => save(onSet("series", seriesId, one))}
							>
								{nameOf(one)}
							</MenuItem>
						))}
					</MenuGroup>
				</>
			)}
		</Menu>
	);
}
