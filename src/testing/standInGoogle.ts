import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

const PAGE_SIZE = 250;

interface StandInEvent {
	id: string;
	start: { dateTime: string } | { date: string };
	end: { dateTime: string } | { date: string };
	status?: string;
	[more: string]: unknown;
}
interface StandInCalendar {
	/** The list entry's. */
	primary?: boolean;
	events: StandInEvent[];
}
const timeOf = (at: StandInEvent["start"]) => Date.parse("dateTime" in at ? at.dateTime : at.date);

/** Google's sign-in and calendars: pages, changes since the last answer, tokens that run out, and refusals. */
export async function startGoogle() {
	const calendars: Record<string, StandInCalendar> = {};
	/** In the order of the changes; a calendar's sync token counts them. */
	const changes: { calendar: string; event: StandInEvent }[] = [];
	const google = {
		/** Each request: path and query, or a form. */
		asked: [] as { path: string; values: URLSearchParams }[],
		/** The access tokens that are good. */
		tokens: new Set(["access"]),
		/** What the token service answers next. */
		tokenReply: { access_token: "renewed", expires_in: 3600 } as object | string,
		/** By the path's beginning: answered in place of the calendars. */
		refusals: {} as Record<string, number>,
		/** Connections break before an answer. */
		isUnreachable: false,
		/** Sync tokens up to this one are no longer known. */
		forgotten: -1,
		/** Called before an answer leaves, which waits for it. */
		onRequest: (_path: string): void | Promise<void> => {},
		calendars,
		change(calendar: string, event: StandInEvent): void {
			const { events } = (calendars[calendar] ??= { events: [] });
			const at = events.findIndex(({ id }) => id === event.id);
			if (event.status === "cancelled") events.splice(at, at < 0 ? 0 : 1);
			else if (at < 0) events.push(event);
			else events[at] = event;
			changes.push({ calendar, event });
		},
	};

	function list(items: object[], values: URLSearchParams, last: object) {
		const from = Number(values.get("pageToken") ?? 0);
		const next = from + PAGE_SIZE;
		const rest = next < items.length ? { nextPageToken: String(next) } : last;
		return { status: 200, body: { items: items.slice(from, next), ...rest } };
	}
	function answer(path: string, values: URLSearchParams, token: string | undefined) {
		if (path === "/token") {
			const { tokenReply: body } = google;
			if (body instanceof Object && "access_token" in body) google.tokens.add(String(body.access_token));
			return { status: body instanceof Object && "error" in body ? 400 : 200, body };
		}
		if (path === "/revoke") return { status: 200, body: {} };
		const refused = Object.entries(google.refusals).find(([start]) => path.startsWith(start));
		const status = google.tokens.has(token ?? "") ? refused?.[1] : 401;
		if (status) return { status, body: { error: { code: status, message: `Refused with ${status}` } } };
		if (path === "/users/me/calendarList") {
			const entries = Object.entries(calendars).map(([id, { primary }]) => ({ id, summary: id, primary }));
			return list(entries, values, { nextSyncToken: "list" });
		}
		const calendar = decodeURIComponent(path.split("/")[2] ?? "");
		const syncToken = values.get("syncToken");
		const last = { nextSyncToken: String(changes.length) };
		if (syncToken) {
			if (Number(syncToken) <= google.forgotten)
				return { status: 410, body: { error: { message: "Sync token is no longer valid" } } };
			const since = changes.slice(Number(syncToken)).filter((change) => change.calendar === calendar);
			const items = since.map(({ event }) =>
				event.status === "cancelled" ? { id: event.id, status: "cancelled" } : event,
			);
			return list(items, values, last);
		}
		const [min, max] = ["timeMin", "timeMax"].map((name) => Date.parse(values.get(name) ?? ""));
		const items = (calendars[calendar]?.events ?? [])
			.filter(({ start, end }) => timeOf(end) > (min ?? 0) && timeOf(start) < (max ?? 0))
			.toSorted((a, b) => timeOf(a.start) - timeOf(b.start));
		return list(items, values, last);
	}

	const serve = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
		if (google.isUnreachable) return void request.socket.destroy();
		const address = new URL(request.url ?? "", "http://localhost");
		const form = Buffer.concat(await request.toArray()).toString();
		const values = form ? new URLSearchParams(form) : address.searchParams;
		google.asked.push({ path: address.pathname, values });
		const { status, body } = answer(
			address.pathname,
			values,
			request.headers.authorization?.replace("Bearer ", ""),
		);
		await google.onRequest(address.pathname);
		response.writeHead(status, { "content-type": "application/json" });
		response.end(typeof body === "string" ? body : JSON.stringify(body));
	};
	const server = createServer((request, response) => void serve(request, response));
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	return Object.assign(google, {
		addresses: {
			signIn: `${base}/sign-in`,
			token: `${base}/token`,
			revoke: `${base}/revoke`,
			calendar: base,
		},
		stop: () => new Promise((resolve) => server.close(resolve).closeAllConnections()),
	});
}
