import { createHash, randomUUID } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as pause } from "node:timers/promises";

const KEY = "public";
/** Two windows may renew with one token at the same moment. */
const REUSE_MS = 10_000;

interface Account {
	id: string;
	email: string;
	user_metadata: Record<string, string>;
}
export const ADA: Account = {
	id: "6f0c2f5e-ada0",
	email: "ada@example.org",
	user_metadata: { full_name: "Ada Byron", picture: "" },
};

interface AccountsService {
	/** "silent" answers nobody, "refuses" knows no session any more, "hidden" lies behind a network's login page. */
	mood: "answers" | "silent" | "refuses" | "hidden";
	account: Account | null;
	/** What `delete-account` answers: 500 has deleted nothing, 504 hasn't waited for the end. */
	deletionStatus: number;
	/** How long an access token lives. */
	tokenSeconds: number;
	settings: Record<string, unknown> | null;
	/** When they were written. */
	settingsAt: string;
	/** What its clock says that this computer's doesn't. */
	clockAheadSeconds: number;
	/** Method and path of each request, with what it brought. */
	asked: { what: string; body: Record<string, unknown> | null }[];
	/** As if somebody had signed in: what a client keeps. */
	issue(
		seconds?: number,
		session?: string,
		before?: string,
	): { access_token: string; refresh_token: string } & Record<string, unknown>;
}

/** The hosted service: sign-in with a challenge, sessions that are renewed, the table of settings, and the deletion. */
export async function startAccounts() {
	const codes = new Map<string, { challenge: string }>();
	/**
	 * Refresh tokens: of which sign-in they are, and since when they are used up. As at the real service, one stays good
	 * until the next one is used: a client that ended at the wrong moment never stored that.
	 */
	const renewals = new Map<string, { session: string; usedUpAt: number; before?: string }>();
	const service: AccountsService = {
		mood: "answers",
		account: ADA,
		deletionStatus: 200,
		tokenSeconds: 3600,
		settings: null,
		settingsAt: "2026-01-01T00:00:00+00:00",
		clockAheadSeconds: 0,
		asked: [],
		issue(seconds = service.tokenSeconds, session = randomUUID(), before) {
			const expires_at = Math.floor(Date.now() / 1000) + service.clockAheadSeconds + seconds;
			const claims = { sub: service.account?.id, exp: expires_at, session_id: session, jti: randomUUID() };
			const refresh_token = randomUUID();
			renewals.set(refresh_token, { session, usedUpAt: Number.POSITIVE_INFINITY, before });
			return {
				access_token: `e30.${Buffer.from(JSON.stringify(claims)).toString("base64url")}.signed`,
				refresh_token,
				token_type: "bearer",
				expires_in: seconds,
				expires_at,
				user: { ...service.account, aud: "authenticated", created_at: "2026-01-01T00:00:00Z" },
			};
		},
	};

	const refuse = (error_code: string) => ({ status: 400, body: { code: 400, error_code, msg: error_code } });
	const renew = ({ refresh_token }: Record<string, unknown>) => {
		const known = renewals.get(String(refresh_token));
		if (service.mood === "refuses" || !service.account || !known || known.usedUpAt < Date.now())
			return refuse("refresh_token_not_found");
		const before = renewals.get(known.before ?? "");
		if (before) before.usedUpAt = Math.min(before.usedUpAt, Date.now() + REUSE_MS);
		return { status: 200, body: service.issue(undefined, known.session, String(refresh_token)) };
	};
	const exchange = ({ auth_code, code_verifier }: Record<string, unknown>) => {
		const known = codes.get(String(auth_code));
		codes.delete(String(auth_code));
		const challenge = createHash("sha256").update(String(code_verifier)).digest("base64url");
		return known?.challenge === challenge
			? { status: 200, body: service.issue() }
			: refuse("bad_code_verifier");
	};

	const write = ({ settings_json, updated_at }: Record<string, unknown>) => {
		service.settings = settings_json as Record<string, unknown>;
		service.settingsAt = String(updated_at);
		return { updated_at };
	};
	function answer(
		method: string,
		{ pathname, searchParams }: URL,
		body: Record<string, unknown>,
		{ sub: owner, session_id }: Record<string, unknown>,
	) {
		switch (`${method} ${pathname}`) {
			case "POST /auth/v1/token":
				return searchParams.get("grant_type") === "pkce" ? exchange(body) : renew(body);
			case "POST /auth/v1/logout":
				for (const [token, { session }] of renewals)
					if (searchParams.get("scope") !== "local" || session === session_id) renewals.delete(token);
				return { status: 204 };
			case "DELETE /functions/v1/delete-account":
				if (service.deletionStatus !== 500) Object.assign(service, { account: null, settings: null });
				return { status: service.deletionStatus, body: {} };
			case "GET /auth/v1/user":
				return service.account
					? { status: 200, body: service.account }
					: { status: 403, body: { code: 403, error_code: "user_not_found", msg: "No such user" } };
			case "GET /rest/v1/user_settings": {
				const isOwn = searchParams.get("user_id") === `eq.${String(owner)}`;
				const row = { settings_json: service.settings, updated_at: service.settingsAt };
				return { status: 200, body: isOwn && service.settings ? [row] : [] };
			}
			case "POST /rest/v1/user_settings":
				if (body.user_id !== owner) return { status: 403, body: { message: "row-level security" } };
				if (service.settings) return { status: 409, body: { code: "23505", message: "duplicate key" } };
				return { status: 201, body: [write(body)] };
			case "PATCH /rest/v1/user_settings": {
				const isSame = searchParams.get("updated_at") === `eq.${service.settingsAt}`;
				return { status: 200, body: isSame && service.settings ? [write(body)] : [] };
			}
			default:
				return { status: pathname.startsWith("/rest/v1/") ? 200 : 404, body: [] };
		}
	}

	const serve = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
		const { method = "GET", url = "", headers } = request;
		const address = new URL(url, "http://localhost");
		const text = Buffer.concat(await request.toArray()).toString();
		const body = text ? (JSON.parse(text) as Record<string, unknown>) : null;
		service.asked.push({ what: `${method} ${address.pathname}`, body });
		if (service.mood === "silent") {
			while (service.mood === "silent" && !response.destroyed) await pause(50);
			return void response.destroy(); // who waits for an old connection would do so for a minute
		}
		if (service.mood === "hidden") {
			response.writeHead(403, { "content-type": "text/html" }).end("<h1>Welcome to our hotel</h1>");
			return;
		}
		if (address.pathname === "/auth/v1/authorize") {
			// The person behind the browser agrees at once.
			const code = randomUUID();
			codes.set(code, { challenge: address.searchParams.get("code_challenge") ?? "" });
			const back = new URL(address.searchParams.get("redirect_to") ?? "");
			back.searchParams.set("code", code);
			response.writeHead(302, { location: back.href }).end();
			return;
		}
		const token = headers.authorization?.split(".")[1] ?? Buffer.from("{}").toString("base64url");
		const claims = JSON.parse(Buffer.from(token, "base64url").toString()) as Record<string, unknown>;
		const reply: { status: number; body?: unknown } =
			headers.apikey === KEY
				? answer(method, address, body ?? {}, claims)
				: { status: 401, body: { message: "No API key found in request" } };
		response.writeHead(reply.status, { "content-type": "application/json" });
		response.end(reply.body === undefined ? undefined : JSON.stringify(reply.body));
	};
	const server = createServer((request, response) => void serve(request, response));
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	return Object.assign(service, {
		env: {
			SUPABASE_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
			SUPABASE_ANON_KEY: KEY,
		},
		/** What the table was asked, in order. */
		asksOf: (what: string) => service.asked.filter((asked) => asked.what === what),
		stop: () => new Promise((resolve) => server.close(resolve).closeAllConnections()),
	});
}
