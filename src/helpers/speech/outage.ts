import { setTimeout as pause } from "node:timers/promises";
import { errorCode } from "#utils/lib/errorMessage.ts";

const PAUSE_MS = 1000;
const LONGEST_MS = 120_000;
/** Nothing was sent: there is no network, or the service isn't up. */
const UNREACHED = ["EAI_AGAIN", "ENOTFOUND", "ENETUNREACH", "EHOSTUNREACH", "ECONNREFUSED"];

export const isUnreached = (error: unknown): boolean => UNREACHED.includes(errorCode(error) ?? "");

/** While a long recording is sent, a network may change: in the seconds without one, all that is left of it would fail. */
export class Outage {
	private hasAnswered = false;
	private since: number | undefined;

	/** The service is there, whatever it says. */
	end(): void {
		this.hasAnswered = true;
		this.since = undefined;
	}
	/** Whether to ask again, after a pause. Who has never answered, or is gone for too long, isn't waited for. */
	async mayEnd(error: unknown, signal?: AbortSignal): Promise<boolean> {
		if (!this.hasAnswered || !isUnreached(error)) return false;
		this.since ??= performance.now();
		if (performance.now() > this.since + LONGEST_MS) return false;
		await pause(PAUSE_MS, undefined, { signal });
		return true;
	}
}
