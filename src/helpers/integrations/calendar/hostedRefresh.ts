import { randomUUID } from "node:crypto";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { CalendarRefreshResult } from "#types/calendarAccounts.ts";

const TIMEOUT_MS = 15_000;

/** Asks all windows for a fresh token of an account that was linked through the hosted sign-in. */
export class HostedRefresh {
	private readonly pending = new Map<string, (result: CalendarRefreshResult) => void>();

	constructor(private readonly broadcast: Broadcasting["broadcastToWindows"]) {}

	/** The first answer counts; null when none comes in time. */
	ask(email: string): Promise<CalendarRefreshResult> {
		const requestId = randomUUID();
		return new Promise((resolve) => {
			const timer = setTimeout(() => {
				debugLogger.warn("Supabase token refresh request timed out", { email, requestId }, "calendar");
				this.settle(requestId, null);
			}, TIMEOUT_MS);
			this.pending.set(requestId, (result) => {
				clearTimeout(timer);
				resolve(result);
			});
			this.broadcast("gcal-request-supabase-refresh", { email, requestId });
		});
	}

	settle(requestId: string, result: CalendarRefreshResult): void {
		const settle = this.pending.get(requestId);
		this.pending.delete(requestId);
		settle?.(result);
	}
}
