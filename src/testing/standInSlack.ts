import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { decodeState, sealEnvelope } from "#helpers/integrations/sealedEnvelope.ts";

export const USER_TOKEN = "xoxp-1234567890-ines";

interface Refusal {
	status?: number;
	headers?: Record<string, string>;
	body?: object | string;
	/** It does what it was asked, and the line breaks before anybody hears of it. */
	isUnheard?: true;
}
interface Posted {
	channel: string;
	text: string;
	thread_ts?: string;
}

const LIMITED = { ok: false, error: "ratelimited" };
const RATE_LIMIT: Refusal = { status: 429, headers: { "Retry-After": "30" } };

/** Slack's Web API on a loopback address, as a workspace of three channels, a group and three people answers. */
export async function startSlack() {
	/** Methods with their parameters, in order. */
	const asked: string[] = [];
	const posted: Posted[] = [];
	/** What the next calls of a method get in place of an answer; null lets one through. */
	const refusals: Record<string, (Refusal | null)[]> = {};
	const conversations: object[] = [
		{ id: "C2", name: "garden", is_private: true },
		{ id: "C1", name: "kitchen", is_private: false },
		{ id: "D1", is_im: true, user: "U1" },
		{ id: "D2", is_im: true, user: "U2" },
		{ id: "G1", name: "mpdm-ana--bo--cy-1", is_mpim: true },
		{ id: "C3", name: "choir", is_private: false },
	];
	const people: Record<string, object> = {
		U1: { id: "U1", name: "ana", profile: { display_name: " ", real_name: "Ana Lee" } },
	};

	/** "users.info" is of Slack's tier 4: 100 requests a minute (its page of limits, December 2026). No test lasts that long. */
	let lookUps = 0;
	const answer = (method: string, query: URLSearchParams, body: Posted): object => {
		switch (method) {
			case "auth.test":
				return {
					ok: true,
					url: "https://northpier.slack.com/",
					team: "Northpier",
					user: "marit",
					team_id: "T1",
					user_id: "U9",
				};
			case "users.conversations":
			case "conversations.list": {
				const from = Number(query.get("cursor") ?? 0);
				const to = from + Number(query.get("limit"));
				const next_cursor = to < conversations.length ? String(to) : "";
				return { ok: true, channels: conversations.slice(from, to), response_metadata: { next_cursor } };
			}
			case "users.list": {
				const members = Object.values(people);
				const from = Number(query.get("cursor") ?? 0);
				const to = from + Math.min(Number(query.get("limit")), 1000);
				const next_cursor = to < members.length ? String(to) : "";
				return { ok: true, members: members.slice(from, to), response_metadata: { next_cursor } };
			}
			case "users.info": {
				if (++lookUps > 100) return LIMITED;
				const user = people[query.get("user") ?? ""];
				return user ? { ok: true, user } : { ok: false, error: "user_not_found" };
			}
			case "chat.postMessage":
				// By Slack's own developer, October 2024 (seratch/ChatGPT-in-Slack, 102)
				if (body.text.length > 4000) return { ok: false, error: "msg_too_long" };
				posted.push(body);
				return { ok: true, channel: body.channel, ts: `1700000000.00000${posted.length}`, message: body };
			case "chat.getPermalink":
				return { ok: true, permalink: `https://northpier.slack.com/archives/${query.get("channel")}/p1` };
			default:
				return { ok: false, error: "unknown_method" };
		}
	};
	const handle = async (request: IncomingMessage, response: ServerResponse) => {
		const { pathname, searchParams } = new URL(request.url ?? "", "http://localhost");
		const method = pathname.replace("/api/", "");
		let text = "";
		for await (const part of request) text += String(part);
		asked.push([method, ...searchParams.values()].join(" "));
		const refusal = refusals[method]?.shift();
		const isKnown = request.headers.authorization === `Bearer ${USER_TOKEN}`;
		const own = isKnown
			? answer.bind(null, method, searchParams, text ? JSON.parse(text) : {})
			: () => ({ ok: false, error: "invalid_auth" });
		const answered = refusal && !refusal.isUnheard ? null : own();
		const { status, headers, body, isUnheard } = answered === LIMITED ? RATE_LIMIT : (refusal ?? {});
		const reply = answered ?? body ?? { ok: false };
		if (isUnheard) return response.destroy();
		response.writeHead(status ?? 200, { "content-type": "application/json; charset=utf-8", ...headers });
		response.end(typeof reply === "string" ? reply : JSON.stringify(reply));
	};
	const server = createServer((request, response) => void handle(request, response));
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	return {
		apiUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/api`,
		asked,
		posted,
		refusals,
		conversations,
		people,
		stop: () => new Promise((resolve) => server.close(resolve).closeAllConnections()),
	};
}

/** Slack's consent page, approved, and the maker's broker behind it: where they send the browser in the end. */
export function approveInBrowser(authorizeUrl: string, token = USER_TOKEN): string {
	const asked = new URL(authorizeUrl).searchParams;
	const state = asked.get("state") ?? "";
	const { nonce, publicKey } = decodeState(state);
	const sealed = sealEnvelope({ recipientPublicKey: publicKey, nonce, plaintext: token });
	return `${asked.get("scheme")}://integrations/slack?${new URLSearchParams({ state, ...sealed }).toString()}`;
}
