/** Handed to constructors, so that a test can name others and no setting can. */
export const GOOGLE = {
	signIn: "https://accounts.google.com/o/oauth2/v2/auth",
	token: "https://oauth2.googleapis.com/token",
	revoke: "https://oauth2.googleapis.com/revoke",
	calendar: "https://www.googleapis.com/calendar/v3",
};
export type GoogleAddresses = typeof GOOGLE;

export const REQUEST_TIMEOUT_MS = 10_000;

const QUOTED_LENGTH = 200;
/** The body, whatever the status says. */
export async function readJson(reply: Response): Promise<unknown> {
	const body = await reply.text();
	try {
		return JSON.parse(body);
	} catch {
		throw new Error(`Invalid JSON response: ${body.slice(0, QUOTED_LENGTH)}`);
	}
}
