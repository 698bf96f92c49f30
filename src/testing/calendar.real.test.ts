/*
 * Marks meetings in the shared application's calendar by keyboard, and then lets a marked meeting
 * begin. The events are put straight into the store, and the panel or the calendar manager is told
 * afterwards. The first test checks each choice on the buttons with `shows`, and the main ones
 * also in the store with `marks`. Both tests disconnect the calendar and clear their marks at the
 * end, because other tests use the same application.
 */
import { beforeAll, expect, test } from "vitest";
import { useKeyboard } from "./keyboard.ts";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
	await until(() => panel("document.querySelector('.statusbar') !== null"));
});

const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
const { press } = useKeyboard(() => app);
/** The modes of the listed meetings, once the menu has closed. */
const shows = (...modes: string[]) =>
	until(() =>
		panel(`document.querySelector("[role=menu]") === null &&
			JSON.stringify([...document.querySelectorAll(".event .btn:not([aria-busy])")]
				.map((one) => one.textContent)) === ${JSON.stringify(JSON.stringify(modes))}`),
	);
const marks = () =>
	app.main(({ made }) =>
		made.databaseManager.getAllCaptureModes().map(({ scope_type, mode }) => `${scope_type} ${mode}`),
	);

test("meetings are marked by keyboard: a whole series, one of it, and back", async () => {
	await app.main(async ({ made }) => {
		const { databaseManager: store, broadcasting, windowManager } = made;
		const account = { google_email: "ann@example.com", access_token: "a", expires_at: 0, scope: "" };
		store.saveGoogleTokens(account); // without a calendar nobody asks Google
		// On the next day all the hours used here lie ahead, whatever the time is now. `setDate`
		// carries over the end of a month.
		const tomorrow = new Date();
		tomorrow.setDate(tomorrow.getDate() + 1);
		// `setHours` changes `tomorrow` itself, but each call sets everything from the hour down,
		// so the order of calls doesn't matter.
		const at = (hour: number) => new Date(tomorrow.setHours(hour, 0, 0, 0)).toISOString();
		// All of them share one `recurring_event_id` and so form a series. `weekly(9)` lasts from
		// 9 to 10.
		const weekly = (hour: number) => ({
			id: `at ${hour}`,
			calendar_id: "team",
			recurring_event_id: "weekly",
			start_time: at(hour),
			end_time: at(hour + 1),
		});
		// Someone who declined isn't recorded through the series, so this meeting keeps "Do
		// nothing" below.
		const attendees = JSON.stringify([{ self: true, responseStatus: "declined" }]);
		const holiday = { ...weekly(8), is_all_day: 1 } as const; // never recorded, so never marked
		store.upsertCalendarEvents([holiday, weekly(9), weekly(14), { ...weekly(16), attendees }]);
		broadcasting.broadcastToWindows("gcal-connection-changed", { accounts: store.getGoogleAccounts() });
		windowManager.controlPanelWindow?.focus();
	});
	await until(() =>
		panel(`(() => {
			document.querySelector("[aria-label=Calendar]")?.click();
			document.querySelector(".days button")?.focus();
			return document.activeElement.matches(".days button");
		})()`),
	);
	await press("Right", "Return");
	// Four events are stored, but the one for the whole day has no button, so three modes are
	// listed.
	await shows("Do nothing", "Do nothing", "Do nothing");
	await press("Tab", "Return");
	await until(() => panel("document.activeElement.role === 'menuitemradio'"));
	await press("End", "Return"); // "Record", for every occurrence
	await shows("Record", "Record", "Do nothing"); // the last one was declined
	// The focus is back on the same button once the menu has closed, so Return opens it again.
	await press("Return");
	await until(() => panel("document.activeElement.role === 'menuitemradio'"));
	await press("Home", "Down", "Return"); // "Do nothing", this time
	await shows("Do nothing", "Record", "Do nothing");
	// "Record" is stored as `auto` and "Do nothing" as `silent`. The mark of the single event wins
	// over that of its series, which stays as it was.
	expect(await marks()).toEqual(["series auto", "event silent"]);
	await press("Return");
	await until(() => panel("document.activeElement.role === 'menuitemradio'"));
	// The first entry follows the series. It removes the event's own mark and doesn't store
	// another, as the next check shows.
	await press("Home", "Return");
	await shows("Record", "Record", "Do nothing");
	expect(await marks()).toEqual(["series auto"]);
	await panel("document.querySelector('.event:last-child .btn').focus()");
	await press("Return");
	// The entry's two lines run together in `textContent`. For the declined meeting, following the
	// series still means "Do nothing".
	await until(() => panel("document.activeElement.textContent === 'Follow the seriesCurrently: Do nothing'"));
	await press("Escape");

	await app.main(({ made }) => {
		made.googleCalendarManager.disconnect();
		made.databaseManager.clearCaptureMode("series", "weekly");
	});
	await until(() => panel("document.querySelector('.days') === null")); // the notes are back
});

test("a marked meeting that starts asks whether it is to be recorded", async () => {
	await app.main(({ made }) => {
		const { databaseManager: store, googleCalendarManager } = made;
		// The meeting starts one second from now and ends after a minute, so it is about to begin
		// when the manager looks.
		const [start_time, end_time] = [1000, 60_000].map((ms) => new Date(Date.now() + ms).toISOString()) as [
			string,
			string,
		];
		store.upsertCalendarEvents([
			{ id: "talk", calendar_id: "team", summary: "Budget", start_time, end_time },
		]);
		store.setCaptureMode("event", "talk", "prompt");
		// The event was written without the manager, so it is prompted through the call meant for
		// waking up.
		googleCalendarManager.onWakeFromSleep();
	});
	// The window is awaited first and its text after that, since the page may be filled later than
	// it is shown.
	await until(() => app.main(({ made }) => made.windowManager.notificationWindow?.isVisible));
	await until(() => app.page("notificationWindow", "document.body.textContent.includes('Budget')"));
	await app.main(({ made }) => {
		made.windowManager.dismissMeetingNotification();
		made.googleCalendarManager.disconnect();
		made.databaseManager.clearCaptureMode("event", "talk");
	});
});
