/*
 * Lists calendar events by day and lets the user join those that have a link. The strip picks
 * between a spinner, the empty state and the days; each event becomes a row that is told whether
 * its meeting is running. Joining goes through joinMeeting, which opens the link and also has the
 * meeting recorded. With no events, the system audio permission and the sign-in decide which text
 * appears.
 */
import { CalendarDays, Video } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { joinMeeting } from "#renderer/activity/joinMeeting.ts";
import {
	canManageSystemAudioInApp,
	useSystemAudioPermission,
} from "#renderer/onboarding/permissions/useSystemAudioPermission.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { formatEventTimes, formatUpcomingDayLabel } from "#renderer/ui/dateFormatting.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Dot, Spinner } from "#renderer/ui/Marks.tsx";
import type { CalendarEvent } from "#types/calendar.ts";
import { groupRuns } from "#utils/activity/groupRuns.ts";
import { isRunning } from "#utils/activity/meetingTimes.ts";
import { resolveMeetingLink } from "#utils/integrations/meetingLink.ts";

interface UpcomingMeetingsStripProps {
	events: readonly CalendarEvent[];
	isLoading: boolean;
}
/** The meetings of the coming week, beside the history. */
export function UpcomingMeetingsStrip({ events, isLoading }: UpcomingMeetingsStripProps) {
	const { t } = useTranslation();
	// The function form reads the clock once, at mount, and state keeps that value across renders,
	// so all rows are measured against the same moment.
	const [now] = useState(() => new Date());
	// Grouped by the translated label of the starting day, which then serves as the heading.
	const days = groupRuns(events, ({ start_time }) => formatUpcomingDayLabel(start_time, t));
	return (
		<>
			<h2 className="muted small flex items-center gap-1.5 font-semibold">
				<Icon of={CalendarDays} size="sm" />
				{t("upcoming.title")}
			</h2>
			{isLoading ? (
				<span role="status" aria-label={t("common.loading")} className="muted grid place-items-center p-6">
					<Spinner />
				</span>
			) : events.length === 0 ? (
				<NothingToCome />
			) : (
				days.map(({ label, items }) => (
					<section key={items[0]!.id}>
						<h3 className="pt-3 pb-1 text-xs font-semibold text-faint">{label}</h3>
						{items.map((event) => (
							<Meeting key={event.id} event={event} isRunning={isRunning(event, now)} />
						))}
					</section>
				))
			)}
		</>
	);
}

/**
 * The isRunning flag hides the imported function of that name, so the row can't work it out again.
 * A running meeting shows "now" with a pulsing dot in place of its times. The number beside the
 * title leaves one attendee out: 5 attendees give +4, and 1 gives nothing. The join button exists
 * only when a link is found; it is transparent until the row is hovered, but the keyboard can
 * still reach it and makes it visible.
 */
function Meeting({ event, isRunning }: { event: CalendarEvent; isRunning: boolean }) {
	const { t, i18n } = useTranslation();
	// An empty summary counts as missing too, so the row always has a title.
	const title = event.summary || t("upcoming.untitledEvent");
	return (
		<article
			className={classes(
				"group relative -mx-2.5 mb-0.5 rounded-md px-2.5 py-1.75",
				isRunning ? "bg-success-soft/60" : "focus-within:bg-hover hover:bg-hover",
			)}
		>
			<span
				className={classes(
					"small num flex items-center gap-1.5",
					isRunning ? "font-semibold text-success" : "muted",
				)}
			>
				{isRunning && (
					<span className="flex animate-[breathe_1.6s_infinite]">
						<Dot tone="success" />
					</span>
				)}
				{isRunning ? t("upcoming.now") : formatEventTimes(event, t, i18n.language)}
			</span>
			<span className="flex items-baseline gap-2">
				<span className="line-clamp-2 wrap-anywhere" title={title}>
					{title}
				</span>
				{event.attendees_count > 1 && <span className="muted small num">+{event.attendees_count - 1}</span>}
			</span>
			{resolveMeetingLink(event) && (
				<BareIconButton
					look="plain"
					icon={Video}
					label={t("upcoming.join")}
					title={t("upcoming.join")}
					className="absolute top-1 right-1 size-6! opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
					onClick={() => joinMeeting(event)}
				/>
			)}
		</article>
	);
}

/** Says so, or what stands in the way of recording meetings. */
function NothingToCome() {
	const { t } = useTranslation();
	const isSignedIn = useSettingsStore((settings) => settings.isSignedIn);
	const access = useSystemAudioPermission();
	// Checked before the sign-in: someone who is signed out and lacks the permission sees the
	// request for it first. Where the app can't manage the permission, asking would lead nowhere,
	// so the texts below are used instead.
	if (!access.granted && canManageSystemAudioInApp(access)) {
		// The mode changes only the words on the button; both variants make the same request.
		return (
			<div className="muted small grid justify-items-start gap-2 py-2">
				{t("upcoming.systemAudioRequired")}
				<Button size="sm" onClick={() => void access.request()}>
					{t(access.mode === "native" ? "upcoming.openSettings" : "onboarding.permissions.grantAccess")}
				</Button>
			</div>
		);
	}
	// Reached when the permission is granted or can't be managed here. Signed in, there is simply
	// nothing left to come; otherwise the hint to sign in follows.
	if (isSignedIn) return <p className="muted small py-2">{t("upcoming.noMoreMeetings")}</p>;
	return (
		<p className="muted small py-2">
			<b className="block font-normal text-foreground">{t("upcoming.signInRequired")}</b>
			{t("upcoming.signInDescription")}
		</p>
	);
}
