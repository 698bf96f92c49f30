/*
 * Lists calendar events in two parts, upcoming and past, each divided into days. The hook's events
 * are split once against a fixed point in time, and that same time then decides the day labels and
 * which meetings count as running. Until the events are loaded, or when no calendar is connected,
 * a single placeholder fills the page instead. Rows outside the past part carry a button that
 * hands the meeting to `joinMeeting`.
 */
import "./calendar.css";
import "#renderer/ui/rows.css";
import { CalendarDays, Video } from "lucide-react";
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { formatEventTimes, formatUpcomingDayLabel } from "#renderer/ui/dateFormatting.ts";
import { Dot, Spinner } from "#renderer/ui/Marks.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { View } from "#renderer/ui/View.tsx";
import { groupRuns } from "#utils/activity/groupRuns.ts";
import { isRunning, splitMeetings } from "#utils/activity/meetingTimes.ts";
import { resolveMeetingLink } from "#utils/integrations/meetingLink.ts";
import { joinMeeting } from "./joinMeeting.ts";
import { useAllEvents } from "./useAllEvents.ts";

/**
 * Derived from the hook, so the rows follow whatever shape its events have.
 */
type Meeting = ReturnType<typeof useAllEvents>["events"][number];

/** All meetings of the calendars. Those to come can be joined, which records them into their note. */
export default function MeetingsView() {
	const { t } = useTranslation();
	const { events, isLoading, isConnected } = useAllEvents();
	// Taken once at mounting and never updated, so a meeting that starts later is marked as
	// running only when the view is mounted again. Being the same object on each render, it also
	// lets the memo below hold until the events change.
	const [now] = useState(() => new Date()); // nothing moves away from the pointer
	const { upcoming, past } = useMemo(() => splitMeetings(events, now), [events, now]);
	// Loading is tested first inside, so the message about a missing connection can't flash up
	// while the connection state is still unknown.
	if (isLoading || !isConnected) {
		return (
			<main className="sheet grid">
				{isLoading ? (
					<span role="status" aria-label={t("common.loading")} className="muted m-auto">
						<Spinner size="lg" />
					</span>
				) : (
					<EmptyState icon={CalendarDays} title={t("calendar.notConnectedDescription")} />
				)}
			</main>
		);
	}
	return (
		<View
			title={t("meetings.title")}
			description={events.length > 0 ? t("meetings.count", { count: events.length }) : t("meetings.empty")}
		>
			{events.length === 0 && <EmptyState icon={CalendarDays} title={t("calendar.noUpcoming")} />}
			<Part title={t("meetings.upcoming")} meetings={upcoming} now={now} />
			<Part title={t("meetings.past")} meetings={past} isPast now={now} />
		</View>
	);
}

interface PartProps {
	title: string;
	meetings: readonly Meeting[];
	isPast?: boolean;
	now: Date;
}
function Part({ title, meetings, isPast = false, now }: PartProps) {
	const { t } = useTranslation();
	// An empty part disappears together with its heading. With no events at all, both do, and the
	// empty message stands alone.
	if (meetings.length === 0) return null;
	// Each group is a day label with its meetings. The first meeting's id serves as the key rather
	// than the label, so equal labels couldn't clash; this relies on a group having at least one
	// meeting.
	const days = groupRuns(meetings, ({ start_time }) => formatUpcomingDayLabel(start_time, t, now));
	return (
		<section className="not-first-of-type:mt-8">
			<h2 className="text-lg font-semibold">{title}</h2>
			{days.map(({ label, items }) => (
				<section key={items[0]!.id} className="mb-2">
					<h3 className="muted small flex min-h-9 items-center font-semibold">{label}</h3>
					<div className="panel">
						{items.map((meeting) => (
							<MeetingRow
								key={meeting.id}
								meeting={meeting}
								isPast={isPast}
								isRunning={isRunning(meeting, now)}
							/>
						))}
					</div>
				</section>
			))}
		</section>
	);
}

interface MeetingRowProps {
	meeting: Meeting;
	isPast: boolean;
	isRunning: boolean;
}
/**
 * The `isRunning` prop hides the imported function of the same name in here; the caller has
 * already applied that function to the meeting.
 */
function MeetingRow({ meeting, isPast, isRunning }: MeetingRowProps) {
	const { t, i18n } = useTranslation();
	const { summary, calendar_summary: calendar, attendees_count: attendees } = meeting;
	const title = summary || t("upcoming.untitledEvent");
	// An absent calendar name or an attendee count of 0 leaves a falsy entry, which is filtered
	// out before joining, so no stray separator remains. With neither, just the times are shown.
	const details = [
		formatEventTimes(meeting, t, i18n.language),
		calendar,
		attendees > 0 && t("meetings.attendees", { count: attendees }),
	];
	// Both buttons call `joinMeeting`; the link only decides how they look. With one, the join
	// button is always visible and stands out while the meeting runs. Without one, the button
	// reads as opening and appears on hover or keyboard focus. Past meetings have no button.
	return (
		<div
			className={classes(
				"event group relative ps-6!",
				isRunning &&
					"-m-px border! border-success/45! bg-success-soft/45 first:rounded-t-lg last:rounded-b-lg",
			)}
		>
			{isRunning && (
				<span className="absolute top-4.25 left-2.75 flex animate-[breathe_1.6s_infinite]">
					<Dot tone="success" />
				</span>
			)}
			<span className="grow">
				<b
					className={classes("block truncate", isPast ? "muted font-normal" : "font-semibold")}
					title={title}
				>
					{title}
				</b>
				<span className="muted small num block truncate">{details.filter(Boolean).join(" · ")}</span>
			</span>
			{!isPast &&
				(resolveMeetingLink(meeting) ? (
					<Button
						size="sm"
						icon={Video}
						look={isRunning ? "primary" : "plain"}
						onClick={() => joinMeeting(meeting)}
					>
						{t("upcoming.join")}
					</Button>
				) : (
					<Button
						size="sm"
						className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
						onClick={() => joinMeeting(meeting)}
					>
						{t("meetings.open")}
					</Button>
				))}
		</div>
	);
}
