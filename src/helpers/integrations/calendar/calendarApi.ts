import { z } from "zod";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import { REQUEST_TIMEOUT_MS, readJson } from "./googleAddresses.ts";

/** A list that takes more is read again later. */
const MAX_PAGES = 20;

export class GoogleApiError extends Error {
	constructor(
		message: string,
		readonly statusCode: number,
	) {
		super(message);
	}
}
const failure = z.object({ error: z.object({ message: z.string().min(1) }) });
const page = z.object({
	items: z.array(z.unknown()).default([]),
	nextPageToken: z.string().optional(),
	nextSyncToken: z.string().optional(),
});

interface ApiNeeds {
	address: string;
	getToken(email: string | null, options: { forceRefresh: boolean }): Promise<string>;
	/** Google refuses the account even with a fresh token, or what was asked for. */
	onRefused(email: string | null): void;
}
export interface Listing {
	items: unknown[];
	isComplete: boolean;
	/** With the last page only. */
	syncToken?: string;
}

/** Reads from Google Calendar, and never writes. */
export class CalendarApi {
	constructor(private readonly needs: ApiNeeds) {}

	async list(path: string, email: string | null, query: Record<string, string> = {}): Promise<Listing> {
		const items: unknown[] = [];
		const values = new URLSearchParams(query);
		for (let pages = 0; pages < MAX_PAGES; pages++) {
			const address = values.size > 0 ? `${path}?${values.toString()}` : path;
			const reply = page.parse(await this._get(address, email));
			items.push(...reply.items);
			if (!reply.nextPageToken) return { items, isComplete: true, syncToken: reply.nextSyncToken };
			values.set("pageToken", reply.nextPageToken);
		}
		return { items, isComplete: false };
	}

	private async _get(path: string, email: string | null, forceRefresh = false): Promise<unknown> {
		const token = await this.needs.getToken(email, { forceRefresh });
		const reply = await proxyFetch(this.needs.address + path, {
			headers: { authorization: `Bearer ${token}` },
			signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
		});
		const { status } = reply;
		const body = await readJson(reply);
		if (status === 401 && !forceRefresh) {
			const message = "Google Calendar API returned 401 — refreshing token and retrying";
			debugLogger.warn(message, { email, path }, "gcal");
			return this._get(path, email, true);
		}
		if (status < 400) return body;
		if (status === 401 || status === 403) this.needs.onRefused(email);
		throw new GoogleApiError(failure.safeParse(body).data?.error.message ?? `API error ${status}`, status);
	}
}
