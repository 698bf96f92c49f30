import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** For requests that nobody waits for: a dictation goes on without them, and their failure is only noted. */
export function tell(failure: string, request: Promise<unknown> | undefined): void {
	request?.catch((error: unknown) => logger.debug(failure, { error: errorMessage(error) }, "audio"));
}
