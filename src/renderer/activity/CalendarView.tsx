/*
 * Shows one day's calendar events beneath a strip of up to seven days, with buttons that page
 * through the weeks. Days are handled throughout as offsets from today, where 0 is today, and
 * turned into dates only for display. The calendar hook supplies the events and the number of days
 * they cover, as well as the two callbacks that each timed event's menu uses to change its capture
 * mode. The chosen offset is the view's only state of its own; week, title and listed events are
 * derived from it on each render.
 */
import "./calendar.css";
import { CalendarDays, ChevronLeft, ChevronRight, CircleAlert, Users, Video } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { useCalendarCapture } from "#renderer/integrations/useCalendarCapture.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Dot } from "#renderer/ui/Marks.tsx";
import { Banner, EmptyState } from "#renderer/ui/Places.tsx";
import { BareTool, Toolbar } from "#renderer/ui/Toolbar.tsx";
import { useNow } from "#renderer/ui/useNow.ts";
import { View } from "#renderer/ui/View.tsx";
import { panel } from "#renderer/windows/panelStore.ts";
import type { CalendarEventWithCaptureMode } from "#types/calendar.ts";
import { daysOfWeek, eventsByDay } from "#utils/activity/calendarWeeks.ts";
import { addDays, startOfDay } from "#utils/activity/localDays.ts";
import { CaptureModeMenu } from "./CaptureModeMenu.tsx";

/** The coming meetings, a day at a time, and which of them are recorded. */
export default function CalendarView() {
	const { t, i18n } = useTranslation();
	const { events, windowDays, isConnected, isLoading, error, setMode, clearMode } = useCalendarCapture();
	// An offset, not a date: when midnight passes, the same number stands for the following date.
	const [chosen, setChosen] = useState(0);
	const today = startOfDay(new Date(useNow(60_000))); // the view may stay open overnight
	// The map is keyed by the same offsets as the strip. A day without events has no entry, which
	// is why the strip tests `has` for its dot and the list falls back to an empty array.
	const byDay = eventsByDay(events, today);
	// This return has to stay below the hooks, since React needs them to run in the same order on
	// each render.
	if (!isConnected) return <NotConnected />;

	// The window can become shorter than the day chosen earlier. With 13 chosen and 7 days left,
	// day 6 is shown.
	const day = Math.min(chosen, windowDays - 1);
	// Weeks are counted from today, not from a Monday or Sunday. Day 9 gives 9 - 2 = 7, so the
	// strip starts at offset 7. Going back selects 0, the first day of the week before. With a
	// window of 14 days the next button is then disabled, because 7 + 7 reaches the end.
	const week = day - (day % 7);
	const listed = byDay.get(day) ?? [];
	// Dates follow the app's chosen language, not that of the system.
	const format = (offset: number, options: Intl.DateTimeFormatOptions) =>
		addDays(today, offset).toLocaleDateString(i18n.language, options);
	const title =
		day === 0 ? t("calendar.today") : format(day, { weekday: "long", day: "numeric", month: "long" });

	return (
		<View
			title={t("calendar.view.title")}
			description={t("calendar.view.description")}
			end={
				<>
					<IconButton
						look="plain"
						icon={ChevronLeft}
						label={t("calendar.view.previousWeek")}
						disabled={week === 0}
						onClick={() => setChosen(week - 7)}
					/>
					<IconButton
						look="plain"
						icon={ChevronRight}
						label={t("calendar.view.nextWeek")}
						disabled={week + 7 >= windowDays}
						onClick={() => setChosen(week + 7)}
					/>
				</>
			}
		>
			<Toolbar label={t("calendar.view.title")} className="days grid! gap-1.5!">
				{daysOfWeek(week, windowDays).map((offset) => (
					<BareTool
						key={offset}
						aria-current={offset === day ? "date" : undefined}
						onClick={() => setChosen(offset)}
					>
						{format(offset, { weekday: "short" })}
						<b>{addDays(today, offset).getDate()}</b>
						{byDay.has(offset) && <Dot tone="primary" />}
					</BareTool>
				))}
			</Toolbar>
			<div className="section-head mt-6 flex items-baseline gap-2">
				<h3 className="grow first-letter:uppercase">{title}</h3>
				<p>{t("calendar.view.horizon", { days: windowDays })}</p>
			</div>
			{error ? (
				<Banner icon={CircleAlert} tone="danger">
					{t("calendar.view.error")}
				</Banner>
			) : listed.length === 0 ? (
				<Placeholder>{t(isLoading ? "calendar.view.loading" : "calendar.view.empty")}</Placeholder>
			) : (
				<div className="panel">
					{listed.map((event) => (
						<EventRow key={event.id} event={event}>
							{/* What lasts all day is no meeting that could start */}
							{!event.is_all_day && <CaptureModeMenu event={event} onSet={setMode} onClear={clearMode} />}
						</EventRow>
					))}
				</div>
			)}
		</View>
	);
}

/**
 * `children` is the slot at the end of the row. For an all-day event the caller passes `false`,
 * which React renders as nothing.
 */
function EventRow({ event, children }: { event: CalendarEventWithCaptureMode; children: ReactNode }) {
	const { t, i18n } = useTranslation();
	// The time appears in the computer's own time zone, written the way the app's language does
	// it: hours without padding, minutes with two digits.
	const clock = (time: string) =>
		new Date(time).toLocaleTimeString(i18n.language, { hour: "numeric", minute: "2-digit" });
	// `||` rather than `??`, so an empty summary gets the fallback text as well. The same title
	// serves as tooltip, because the visible one may be cut off.
	const title = event.summary || t("calendar.view.untitledEvent");
	return (
		<div className="event">
			<span className="time">
				{event.is_all_day ? (
					t("calendar.view.allDay")
				) : (
					<>
						<span className="block text-foreground">{clock(event.start_time)}</span>
						{clock(event.end_time)}
					</>
				)}
			</span>
			<span className="min-w-0 grow">
				<b className="block truncate font-semibold" title={title}>
					{title}
				</b>
				<span className="flex items-center gap-3 text-sm text-muted">
					{event.calendar_summary && <span className="truncate">{event.calendar_summary}</span>}
					{event.attendees_count > 0 && (
						<span className="num flex items-center gap-1">
							<Icon of={Users} size="sm" />
							{event.attendees_count}
						</span>
					)}
					{(event.hangout_link || event.conference_data) && (
						<span
							role="img"
							title={t("calendar.view.hasCallLink")}
							aria-label={t("calendar.view.hasCallLink")}
						>
							<Icon of={Video} size="sm" />
						</span>
					)}
				</span>
			</span>
			{children}
		</div>
	);
}

/**
 * The `status` role lets screen readers announce the change from loading to empty without moving
 * the focus.
 */
const Placeholder = ({ children }: { children: ReactNode }) => (
	<p
		role="status"
		className="rounded-lg border border-dashed border-border-strong p-8 text-center text-muted"
	>
		{children}
	</p>
);

/**
 * Takes the place of the entire view, toolbar included, and leads to the panel where a calendar
 * can be connected.
 */
function NotConnected() {
	const { t } = useTranslation();
	return (
		<main className="sheet grid">
			<EmptyState
				icon={CalendarDays}
				title={t("calendar.view.notConnected.title")}
				description={t("calendar.view.notConnected.description")}
				action={
					<Button size="sm" onClick={() => panel.show("integrations")}>
						{t("calendar.view.notConnected.action")}
					</Button>
				}
			/>
		</main>
	);
}
