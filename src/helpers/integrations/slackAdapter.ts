import { isUnreached } from "#helpers/speech/outage.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { IntegrationPushResult, IntegrationTargetsResult } from "#types/integrations.ts";
import {
	classifySlackError,
	NETWORK_FAILURE,
	type SlackErrorVerdict,
	UNANSWERED,
} from "#utils/integrations/slackApiErrors.ts";
import {
	conversationsMethod,
	resolveAuthMode,
	type SlackAuthMode,
	type SlackCredentials,
} from "#utils/integrations/slackAuthMode.ts";
import { writePost } from "#utils/integrations/slackMarkdown.ts";
import {
	CONVERSATION_TYPES,
	conversationUserIds,
	nameMembers,
	type SlackConversation,
	type SlackMember,
	shapeTargets,
} from "#utils/integrations/slackTargets.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { PushAdapter, PushContent } from "./pushAdapters.ts";

const REQUEST_TIMEOUT_MS = 10_000;
const PAGE_SIZE = 200;
/** For so few people Slack needn't list all of a workspace. */
const FEW_PEOPLE = 30;
const MAX_CHANNEL_PAGES = 5;
const MAX_MEMBER_PAGES = 5;
const MAX_DM_NAME_LOOKUPS = 200;
const DM_NAME_CONCURRENCY = 8;
const MAX_RETRY_WAIT_MS = 60_000;
const scope = "integrations";

interface SlackReply {
	ok?: unknown;
	error?: unknown;
	user?: unknown;
	user_id?: string;
	team?: string;
	team_id?: string;
	url?: string;
	channels?: SlackConversation[];
	members?: (SlackMember & { id?: string })[];
	response_metadata?: { next_cursor?: string };
	channel?: string;
	ts?: string;
	permalink?: string;
}
interface SlackCall {
	token: string;
	authMode: SlackAuthMode | null;
}
interface SlackAdapterNeeds {
	log: Log;
	/** In the footer of messages; empty: it names the application only. */
	productUrl: string;
	/** Of Slack's Web API. */
	apiUrl?: string;
	wait?: (ms: number) => Promise<void>;
}

/** Speaks to Slack with a token that it is handed each time. Nothing here throws. */
export class SlackAdapter implements PushAdapter {
	private readonly needs: Required<SlackAdapterNeeds>;

	constructor(needs: SlackAdapterNeeds) {
		const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
		this.needs = { apiUrl: "https://slack.com/api", wait, ...needs };
	}

	async validate(credentials: SlackCredentials) {
		const call = openCall(credentials);
		if (!call) return INVALID_CREDENTIALS;
		const { token, authMode } = call;
		const { log } = this.needs;
		const { reply, verdict } = await this._call(call, "auth.test");
		if (!verdict.ok) {
			const { code, i18nKey } = verdict;
			log.warn("Slack token validation failed", { token: redact(token), code, authMode }, scope);
			return { success: false as const, code, i18nKey, authMode };
		}
		const { user, user_id, team = "", team_id = "", url = "" } = reply;
		log.info("Slack token validated", { team, authMode }, scope);
		const account =
			authMode === "user" && typeof user === "string" && user
				? { id: user_id || team_id, name: `@${user} · ${team}`.trim() }
				: { id: team_id, name: team || url };
		return { success: true as const, authMode, account };
	}

	async listTargets(credentials: SlackCredentials): Promise<IntegrationTargetsResult> {
		const call = openCall(credentials);
		if (!call) return { ...INVALID_CREDENTIALS, targets: [] };
		const conversations: SlackConversation[] = [];
		let cursor = "";
		for (let page = 0; page < MAX_CHANNEL_PAGES; page++) {
			const query = {
				types: CONVERSATION_TYPES,
				exclude_archived: "true",
				limit: String(PAGE_SIZE),
				...(cursor && { cursor }),
			};
			const { reply, verdict } = await this._call(call, conversationsMethod(call.authMode), { query });
			if (!verdict.ok) return { success: false, code: verdict.code, i18nKey: verdict.i18nKey, targets: [] };
			conversations.push(...(reply.channels ?? []));
			cursor = reply.response_metadata?.next_cursor ?? "";
			if (!cursor) break;
		}
		const names = await this._resolveUserNames(call, conversationUserIds(conversations));
		const { targets, unnamedDms } = shapeTargets(conversations, names);
		if (unnamedDms > 0) {
			const details = { count: unnamedDms, authMode: call.authMode };
			this.needs.log.warn("Slack DMs withheld because their user could not be named", details, scope);
		}
		return { success: true, targets, truncated: cursor !== "" };
	}

	/** One message, with the rest of a long text as its thread. What was posted before a failure stays. */
	async push(credentials: SlackCredentials, content: PushContent): Promise<IntegrationPushResult> {
		const call = openCall(credentials);
		if (!call) return INVALID_CREDENTIALS;
		const { targetId, footer = true } = content;
		if (!targetId) return { success: false, code: "NO_TARGET" };
		const chunks = writePost({ ...content, footer }, this.needs.productUrl);
		if (chunks.length === 0) return { success: false, code: "EMPTY_CONTENT" };
		let thread: string | undefined;
		let permalink: string | null = null;
		for (const [sent, chunk] of chunks.entries()) {
			const message = {
				channel: targetId,
				text: chunk,
				mrkdwn: true,
				unfurl_links: false,
				unfurl_media: false,
				...(thread && { thread_ts: thread }),
			};
			const { reply, verdict } = await this._post(call, message);
			if (!verdict.ok) {
				const { code, i18nKey, action } = verdict;
				const partial = sent > 0 ? { sent, total: chunks.length } : null;
				return { success: false, code, i18nKey, action, partial };
			}
			if (sent > 0) continue;
			thread = reply.ts;
			permalink = await this._permalink(call, reply.channel || targetId, reply.ts);
		}
		return { success: true, permalink, chunks: chunks.length };
	}

	/** Once more after a pause where Slack asks for one. */
	private async _post(call: SlackCall, message: object) {
		const first = await this._call(call, "chat.postMessage", { message });
		const { verdict } = first;
		if (verdict.ok || verdict.action !== "retry" || verdict.retryAfterMs > MAX_RETRY_WAIT_MS) return first;
		await this.needs.wait(verdict.retryAfterMs);
		return this._call(call, "chat.postMessage", { message });
	}

	private async _permalink(call: SlackCall, channel: string, ts: string | undefined): Promise<string | null> {
		if (!ts) return null;
		const query = { channel, message_ts: ts };
		const { reply, verdict } = await this._call(call, "chat.getPermalink", { query });
		return (verdict.ok && reply.permalink) || null;
	}

	private async _resolveUserNames(call: SlackCall, userIds: string[]): Promise<Map<string, string>> {
		const members = new Map<string, SlackMember>();
		// One by one, Slack refuses after a hundred in a minute; its list names a thousand at once.
		let cursor = userIds.length > FEW_PEOPLE ? "" : null;
		for (let page = 0; page < MAX_MEMBER_PAGES && cursor !== null; page++) {
			const query = { limit: "1000", ...(cursor && { cursor }) };
			const { reply } = await this._call(call, "users.list", { query });
			for (const member of reply.members ?? []) if (member.id) members.set(member.id, member);
			const isDone = userIds.every((id) => members.has(id));
			cursor = (!isDone && reply.response_metadata?.next_cursor) || null;
		}
		const wanted = userIds.filter((id) => !members.has(id)).slice(0, MAX_DM_NAME_LOOKUPS);
		const look = async (user: string) => {
			const { reply, verdict } = await this._call(call, "users.info", { query: { user } });
			if (verdict.ok) members.set(user, reply.user as SlackMember);
		};
		for (let at = 0; at < wanted.length; at += DM_NAME_CONCURRENCY)
			await Promise.all(wanted.slice(at, at + DM_NAME_CONCURRENCY).map(look));
		return nameMembers(members);
	}

	private async _call(
		{ token, authMode }: SlackCall,
		method: string,
		{ query, message }: { query?: Record<string, string>; message?: object } = {},
	): Promise<{ reply: SlackReply; verdict: SlackErrorVerdict }> {
		const { apiUrl, log } = this.needs;
		const address = `${apiUrl}/${method}${query ? `?${new URLSearchParams(query).toString()}` : ""}`;
		const authorization = `Bearer ${token}`;
		try {
			const signal = AbortSignal.timeout(REQUEST_TIMEOUT_MS);
			const response = await (message
				? proxyFetch(address, {
						method: "POST",
						headers: { authorization, "content-type": "application/json; charset=utf-8" },
						body: JSON.stringify(message),
						signal,
					})
				: proxyFetch(address, { headers: { authorization }, signal }));
			const body = parseReply(await response.text());
			const verdict = classifySlackError({
				body,
				status: response.status,
				headers: response.headers,
				authMode,
			});
			return { reply: body ?? {}, verdict };
		} catch (error) {
			log.error("Slack request failed", { method, error: errorMessage(error) }, scope);
			return { reply: {}, verdict: message && !isUnreached(error) ? UNANSWERED : NETWORK_FAILURE };
		}
	}
}

const INVALID_CREDENTIALS = { success: false, code: "INVALID_CREDENTIALS" } as const;

function openCall(credentials: SlackCredentials): SlackCall | null {
	const token = credentials.token || credentials.botToken;
	return token ? { token, authMode: resolveAuthMode({ ...credentials, token }) } : null;
}

/** Enough to tell two tokens apart. */
const redact = (token: string): string =>
	token.length < 12 ? "<invalid>" : `${token.slice(0, 5)}...${token.slice(-4)}`;

function parseReply(text: string): SlackReply | null {
	try {
		const value: unknown = JSON.parse(text);
		return value instanceof Object ? value : null;
	} catch {
		return null; // a proxy's error page
	}
}
