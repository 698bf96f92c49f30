import { setTimeout as pause } from "node:timers/promises";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";

const PAUSE_MS = 1000;
const LONGEST_MS = 120_000;
/** Nothing was sent: there is no network, or the service isn't up. */
const UNREACHED = [
	"EAI_AGAIN",
	"ENOTFOUND",
	"ENETUNREACH",
	"EHOSTUNREACH",
	"ECONNREFUSED",
	"UND_ERR_CONNECT_TIMEOUT",
];

export const isUnreached = (error: unknown): boolean => UNREACHED.includes(errorCode(error) ?? "");

/**
 * While a long recording is sent, the network may change, or the computer sleep: in the seconds without a network, all that
 * is left of it would fail.
 */
export class Outage {
	private wasThere = false;
	private since: number | undefined;

	/** The service has answered. */
	end(): void {
		this.wasThere = true;
		this.since = undefined;
	}
	/** Whether to ask again, after a pause. Who was never there, or is gone for too long, isn't waited for. */
	async mayEnd(error: unknown, signal?: AbortSignal): Promise<boolean> {
		if (errorCode(error) === NO_SPEECH_CODE) return false; // with silence nobody is asked
		if (!isUnreached(error))
			this.end(); // it has refused, or the line broke
		else if (this.wasThere) {
			this.since ??= performance.now();
			if (performance.now() > this.since + LONGEST_MS) return false;
			await pause(PAUSE_MS, undefined, { signal });
			return true;
		}
		return false;
	}
}
