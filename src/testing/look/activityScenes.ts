/*
 * Describes the scenes for the calendar, the health page and single views. `calendar.open` fills
 * the store with an account, two calendars and events placed around today, then creates the
 * control panel anew; the `view` scenes reuse it as their source of data. Each `act` is a piece of
 * code for the page that clicks its way to the state to be shown, and polls where it must wait for
 * an element.
 */
import type { ControlPanelView } from "#renderer/windows/panelStore.ts";
import type { Scene } from "./scene.ts";

const size = { width: 1280, height: 800 };
const small = { width: 1024, height: 640 };

/** Its calendars aren't selected, so nobody asks Google for them. */
const calendar: Omit<Scene, "name"> = {
	query: "panel=true",
	open: async ({ made }) => {
		const { databaseManager: store, windowManager } = made;
		const account = { google_email: "mira@example.com", access_token: "demo", expires_at: 0, scope: "" };
		store.saveGoogleTokens(account);
		store.saveGoogleCalendars([
			{ id: "work", summary: "Work" },
			{ id: "home", summary: "Home" },
		]);
		for (const id of ["work", "home"]) store.updateCalendarSelection(id, false);
		// Hours become minutes so that fractions work: 19.5 gives 1170 minutes, which is 19:30.
		// Values outside the day roll over, so hour 24 is midnight of the following day, and -0.5
		// is 23:30 of the day before.
		const at = (day: number, hour: number) => {
			const time = new Date();
			time.setDate(time.getDate() + day);
			time.setHours(0, hour * 60, 0, 0);
			return time.toISOString();
		};
		// The id doubles as the title, so `setCaptureMode` below has to repeat the long title of
		// the release planning exactly. `more` is spread last and can replace any of the defaults,
		// such as the calendar.
		const talk = (id: string, day: number, hour: number, hours: number, more = {}) => ({
			id,
			calendar_id: "work",
			summary: id,
			start_time: at(day, hour),
			end_time: at(day, hour + hours),
			...more,
		});
		const call = { hangout_link: "https://meet.example/call", attendees_count: 5 };
		// The holidays carry bare dates, cut from noon instead of midnight: east of Greenwich,
		// local midnight is still the previous day in UTC, and the first ten characters would name
		// that day. The worktop event starts half an hour before the current full hour and lasts
		// two: at 10:40 it runs from 9:30 to 11:30, so it is under way when the scene opens.
		store.upsertCalendarEvents([
			talk("Team call", 1, 9, 0.5, { ...call, recurring_event_id: "team" }),
			talk("Plasterer on site", 1, 11, 0.75, { calendar_id: "home" }),
			talk("Release planning, with everybody who has something to say about the kitchen", 1, 14, 1, call),
			talk("Choir rehearsal", 1, 19.5, 1.5, { calendar_id: "home" }),
			{
				...talk("School holidays", 1, 0, 24, { calendar_id: "home", is_all_day: 1 }),
				start_time: at(1, 12).slice(0, 10),
				end_time: at(2, 12).slice(0, 10),
			},
			...[-6, -1, 2, 3, 6].map((day) => talk(`Call ${day}`, day, 10, 1)),
			talk("Offer for the worktop", 0, new Date().getHours() - 0.5, 2, call),
		]);
		// A series is addressed by its `recurring_event_id`, a single event by its own id.
		store.setCaptureMode("series", "team", "auto");
		store.setCaptureMode(
			"event",
			"Release planning, with everybody who has something to say about the kitchen",
			"prompt",
		);
		// A panel that is already open goes first, so that the new one starts with these events in
		// the store.
		windowManager.controlPanelWindow?.destroy();
		await windowManager.createControlPanelWindow();
	},
	shows: ".rail .lucide-calendar-days",
	act: `(async () => {
		document.querySelector(".rail .lucide-calendar-days").closest("button").click();
		while (!document.querySelector(".days")) await new Promise((next) => setTimeout(next, 50));
		document.querySelectorAll(".days button")[1].click();
	})()`,
};

/** Of those that know their machine. */
const health: Omit<Scene, "name"> = {
	query: "panel=true",
	open: async ({ made }) => {
		await made.windowManager.createControlPanelWindow();
	},
	shows: ".statusbar",
	resized: size,
	act: `(async () => {
		const press = async (selector) => {
			while (!document.querySelector(selector)) await new Promise((next) => setTimeout(next, 50));
			document.querySelector(selector).closest("button").click();
		};
		await press(".statusbar button");
		await press(".menu .lucide-activity");
		while (!document.querySelector(".view table, .view section")) await new Promise((next) => setTimeout(next, 50));
	})()`,
};
/** One that the control panel doesn't offer yet. */
const view = (name: ControlPanelView, shows: string): Scene => ({
	name: `view-${name}`,
	query: `view=${name}`,
	open: calendar.open,
	isGallery: true,
	size,
	shows,
});

/**
 * An `act` is the text of an async function that is called at once, so it evaluates to a promise
 * and a scene can append `.then(...)` to go further. That works only while the shared text ends
 * without a semicolon. Order counts in the objects as well: what stands after a spread replaces
 * the shared value, as the `name` of `view-selection` does.
 */
export const ACTIVITY_SCENES: Scene[] = [
	{ name: "calendar", ...calendar, resized: size },
	{
		name: "calendar-menu",
		...calendar,
		act: `${calendar.act}.then(async () => {
			const menu = () => document.querySelector(".event:nth-child(2) .btn");
			while (!menu()) await new Promise((next) => setTimeout(next, 50));
			menu().click();
		})`,
		resized: { width: 1024, height: 640 },
	},
	{ name: "health", ...health },
	{
		name: "health-services",
		...health,
		resized: small,
		act: `${health.act}.then(() => document.querySelector(".view > .panel button[aria-expanded]").click())`,
	},
	view("transcriptions", ".dictation"),
	{
		...view("transcriptions", ".dictation"),
		name: "view-selection",
		act: `(async () => {
			const pause = () => new Promise((next) => setTimeout(next, 300));
			const [first, second] = document.querySelectorAll(".dictation");
			for (const { firstChild } of [first, second]) firstChild.click();
			document.querySelector(".dictation [aria-pressed]").click();
			await pause();
			document.querySelector(".lucide-layers").closest("button").click();
			await pause();
		})()`,
	},
	view("upload", ".upload-place"),
	view("meetings", ".event"),
	view("dictionary", ".view li"),
];
