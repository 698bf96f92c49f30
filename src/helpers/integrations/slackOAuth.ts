import { USER_SCOPES } from "#config/slackScopes.ts";
import { USER_TOKEN_PREFIX } from "#utils/integrations/slackAuthMode.ts";
import type { Log } from "#utils/lib/log.ts";
import { createHandshake, type Handshake, openEnvelope } from "./sealedEnvelope.ts";

const FLOW_TTL_MS = 10 * 60_000;
const AUTHORIZE_URL = "https://slack.com/oauth/v2/authorize";
const scope = "integrations";

interface FlowAddresses {
	clientId: string;
	/** Of the broker that exchanges the code: the application holds no client secret. */
	redirectUri: string;
	/** Of our own addresses, where the broker sends the browser in the end. */
	scheme: string;
}
export type SlackSignIn =
	{ success: true; token: string; authMode: "user" } | { success: false; code: string };

/**
 * A sign-in that begins here and ends with a link from the user's browser. Its private key lives in memory only, and
 * serves one link, whatever that brings.
 */
export class SlackOAuth {
	private pending: (Handshake & { startedAt: number }) | null = null;

	constructor(
		private readonly log: Log,
		private readonly now: () => number = Date.now,
	) {}

	/** The address of Slack's consent page. A flow begun before can't be finished any more. */
	startFlow({ clientId, redirectUri, scheme }: FlowAddresses): string {
		if (!clientId) throw new Error("Slack client id is not configured");
		if (!redirectUri) throw new Error("Slack redirect URI is not configured");
		this.pending = { ...createHandshake(), startedAt: this.now() };
		const query = new URLSearchParams({
			client_id: clientId,
			user_scope: USER_SCOPES.join(","),
			redirect_uri: redirectUri,
			state: this.pending.state,
			...(scheme && { scheme }),
		});
		this.log.info("Slack OAuth flow started", { scopes: USER_SCOPES }, scope);
		return `${AUTHORIZE_URL}?${query.toString()}`;
	}

	cancelFlow(): void {
		this.pending = null;
	}

	/** The first failing check wins. */
	completeFlow(deepLinkUrl: string): SlackSignIn {
		const flow = this.pending;
		this.pending = null;
		if (!flow) return fail("no_pending_flow");
		if (this.now() - flow.startedAt > FLOW_TTL_MS) return fail("expired");
		if (!URL.canParse(deepLinkUrl)) return fail("bad_callback");
		const answer = new URL(deepLinkUrl).searchParams;
		const [error, state, epk, iv, ct] = ["error", "state", "epk", "iv", "ct"].map((name) => answer.get(name));
		if (error) return fail(error);
		if (!state || !epk || !iv || !ct) return fail("incomplete_callback");
		if (state !== flow.state) return fail("state_mismatch");
		let token: string;
		try {
			token = openEnvelope({ privateKey: flow.privateKey, nonce: flow.nonce, epk, iv, ct });
		} catch (thrown) {
			const kind = thrown instanceof Error ? thrown.name : "unknown";
			this.log.error("Slack OAuth callback could not be opened", { kind }, scope);
			return fail("decrypt_failed");
		}
		if (!token.startsWith(USER_TOKEN_PREFIX)) return fail("not_a_user_token");
		this.log.info("Slack OAuth flow completed", { authMode: "user" }, scope);
		return { success: true, token, authMode: "user" };
	}
}
const fail = (code: string) => ({ success: false as const, code });
