import type { AuthChangeEvent, GoTrueClient, Session } from "@supabase/auth-js";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { readAuthUser } from "#utils/account/authUser.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { hostedAuth, isHostedAuthConfigured, setUser, useAccountState } from "./accountState.ts";
import { forgetSignIn, recordSignIn } from "./signInTime.ts";

/** Sign-in choices, by the service's name for them. */
const PROVIDERS = { google: "google" } as const;
const STORAGE_KEY = "corvalen-account";
const HAS_SESSION = "hasCloudAccountSession";
/** A service that is silent must not keep the next attempt waiting. */
const REQUEST_LIMIT_MS = 10_000;
const SIGN_OUT_LIMIT_MS = 3000;
const DELETION_LIMIT_MS = 60_000;
const scope = "auth";

interface OpenClient {
	auth: GoTrueClient;
	/** This window shows its user until it starts anew. */
	stopListening(): void;
	/** From here on it stores nothing more: a late answer must not sign anybody in again. */
	drop(): void;
}
let opened: Promise<OpenClient> | null = null;

async function createClient(): Promise<OpenClient> {
	const { AuthClient } = await import("@supabase/auth-js");
	let isDropped = false;
	const auth = new AuthClient({
		url: `${hostedAuth.url}/auth/v1`,
		headers: { apikey: hostedAuth.key, authorization: `Bearer ${hostedAuth.key}` },
		storageKey: STORAGE_KEY,
		flowType: "pkce",
		// The session is a key to the account, so that the main process keeps it, encrypted.
		storage: {
			getItem: (key) => (key === STORAGE_KEY ? bridge.readAccountSession() : localStorage.getItem(key)),
			setItem: async (key, text) => {
				if (isDropped) return;
				if (key === STORAGE_KEY) await bridge.saveAccountSession(text);
				else localStorage.setItem(key, text);
			},
			removeItem: async (key) => {
				if (isDropped) return;
				if (key === STORAGE_KEY) await bridge.saveAccountSession(null);
				else localStorage.removeItem(key);
			},
		},
		fetch: askService,
	});
	const { subscription } = auth.onAuthStateChange(onSessionEvent).data;
	// A hidden window goes on refreshing: the main process works with the token, whatever is on the screen.
	inBackground(logger, "Refreshing the session", async () => {
		await auth.initialize();
		if (!isDropped) await auth.startAutoRefresh();
	});
	const drop = () => {
		isDropped = true;
		inBackground(logger, "Closing the session", () => auth.dispose());
	};
	return { auth, stopListening: () => subscription.unsubscribe(), drop };
}

/**
 * Only a refusal in the service's own words may sign the user out. The page of a network that wants a login first, or
 * "too many requests", says nothing about the session.
 */
async function askService(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
	const response = await fetch(input, { ...init, signal: AbortSignal.timeout(REQUEST_LIMIT_MS) });
	const isJson = response.headers.get("content-type")?.includes("json") === true;
	if (response.ok && response.url.includes("/token?")) return byOwnClock(response);
	if (response.ok || (isJson && response.status !== 429)) return response;
	throw new Error(`The service can't be asked: ${response.status}`);
}

/** The service says when a token ends by its own clock. This computer's may be hours off: it counts from now on. */
async function byOwnClock(response: Response): Promise<Response> {
	const { expires_at: _, ...session } = (await response.json()) as { expires_at?: number };
	return Response.json(session);
}

/** The window's client, made when it is first needed. None without an address to sign in to. */
export async function getHostedAuthClient(): Promise<GoTrueClient | null> {
	if (!isHostedAuthConfigured) return null;
	opened ??= createClient();
	return (await opened).auth;
}

function onSessionEvent(event: AuthChangeEvent, session: Session | null): void {
	logger.debug("Auth state changed", { event, userId: session?.user?.id }, scope);
	if (session?.access_token)
		inBackground(logger, "Handing over the token", bridge.authSetToken(session.access_token));
	if (session?.user) localStorage.setItem(HAS_SESSION, "true");
	if (event === "SIGNED_OUT") forgetAccount();
	// Without a network a start reports no session at all, and nobody has signed out.
	else if (session) setUser(readAuthUser(session));
}

function forgetAccount(): void {
	forgetSignIn();
	localStorage.removeItem(HAS_SESSION);
	inBackground(logger, "Clearing the session", bridge.authClearSession());
	setUser(null);
}

let isOpen = false;
/** Once for each window. Who is signed in is known from what is stored; whether the service agrees shows later. */
export function openAccount(): void {
	if (isOpen || !isHostedAuthConfigured) return;
	isOpen = true;
	setupOAuthCallbackListener();
	inBackground(logger, "Reading the session", async () => {
		setUser(await readStoredUser());
		await getHostedAuthClient();
	});
	// Whoever had to open their keyring first comes back to the window then.
	addEventListener("focus", () => {
		if (!useAccountState.getState().user) inBackground(logger, "Reading the session again", lookAgain);
	});
}
async function lookAgain(): Promise<void> {
	const found = await readStoredUser();
	if (found) setUser(found);
}
const readStoredUser = async () => readAuthUser(parse(await bridge.readAccountSession().catch(() => null)));
function parse(text: string | null): unknown {
	try {
		return JSON.parse(text ?? "null");
	} catch {
		return null;
	}
}

let isListening = false;
/** The browser has brought the user back: its address carries the code that stands for the sign-in. */
export function setupOAuthCallbackListener(): void {
	if (isListening || !isHostedAuthConfigured) return;
	isListening = true;
	bridge.onSupabaseAuthCallback((url) => {
		logger.info("OAuth callback received", undefined, scope);
		inBackground(logger, "The sign-in's return", finishSignIn(url));
	});
}
async function finishSignIn(url: string): Promise<void> {
	if (!URL.canParse(url)) return logger.warn("Failed to parse OAuth callback URL", undefined, scope);
	const code = new URL(url).searchParams.get("code");
	const client = code && (await getHostedAuthClient());
	if (!client) return;
	signInPage = null;
	const { error } = await client.exchangeCodeForSession(code);
	useAccountState.setState({ hasSignInFailed: error !== null });
	if (error) logger.warn("OAuth code exchange failed", { error: error.message }, scope);
	else recordSignIn();
}

/** Stays the same until a browser comes back from it: this window can answer for the latest one only, and people open it twice. */
let signInPage: string | null = null;

/** Opens the sign-in page in the user's browser. The rest follows when the browser comes back. */
export async function signInWithSocialProvider(choice: keyof typeof PROVIDERS): Promise<{ error?: Error }> {
	useAccountState.setState({ hasSignInFailed: false });
	try {
		const client = await getHostedAuthClient();
		if (!client) return { error: new Error("Supabase auth not configured") };
		if (!signInPage) {
			const { data, error } = await client.signInWithOAuth({
				provider: PROVIDERS[choice],
				options: {
					redirectTo: await bridge.getOAuthRedirectUrl(),
					scopes: "openid email",
					skipBrowserRedirect: true,
				},
			});
			if (error) throw error;
			signInPage = data.url;
		}
		const page = await bridge.openExternal(signInPage);
		return page.success ? {} : { error: new Error(page.error) };
	} catch (error) {
		logger.warn("Social sign in failed", { choice, error: errorMessage(error) }, scope);
		return { error: error instanceof Error ? error : new Error("Social sign-in failed") };
	}
}

export interface AuthSession {
	access_token: string;
}
/** With a token that still lives; null while nobody is signed in, or the service can't be asked. */
export async function getSession(): Promise<AuthSession | null> {
	const client = await getHostedAuthClient();
	return (await client?.getSession())?.data.session ?? null;
}

/** Never fails: whoever wants to leave without a network has left too. The windows start anew afterwards. */
export async function signOutAccount(): Promise<void> {
	if (!isHostedAuthConfigured) return;
	const client = await (opened ?? createClient());
	client.stopListening();
	const isLate = new Promise<{ error: Error }>((resolve) => {
		setTimeout(() => resolve({ error: new Error("The service doesn't answer") }), SIGN_OUT_LIMIT_MS);
	});
	const leaving = client.auth.signOut({ scope: "local" }); // the user's other computers stay signed in
	const { error } = await Promise.race([leaving, isLate]).catch((reason: Error) => ({ error: reason }));
	if (error) logger.warn("Sign out error", { error: error.message }, scope);
	client.drop();
	opened = null;
	await settle(bridge.saveAccountSession(null));
	await settle(bridge.gcalDisconnectSupabaseAccounts());
	await settle(bridge.authClearSession());
	forgetSignIn();
	localStorage.removeItem(HAS_SESSION);
	getSettings().setIsSignedIn(false);
}

/** The service removes the account with all that it holds; then nobody is signed in any more. */
export async function deleteAccount(): Promise<{ error?: Error }> {
	try {
		const session = await getSession();
		if (!session) return { error: new Error("Not signed in") };
		await requestDeletion(session).catch(async (error: unknown) => {
			if (!(await isAccountGone())) throw error;
		});
		await deleteCloudNotes();
		await signOutAccount();
		return {};
	} catch (error) {
		logger.warn("Delete account failed", { error: errorMessage(error) }, scope);
		return { error: error instanceof Error ? error : new Error("Failed to delete account") };
	}
}

/** Only now that the account is gone: after a refusal all of it must still be there. */
async function deleteCloudNotes(): Promise<void> {
	const { NotesService } = await import("./sync/syncService.ts");
	await NotesService.deleteAll().catch(() => {}); // there may be none, and they go with the account
}
async function requestDeletion({ access_token }: AuthSession): Promise<void> {
	const response = await fetch(`${hostedAuth.url}/functions/v1/delete-account`, {
		method: "DELETE",
		headers: { apikey: hostedAuth.key, authorization: `Bearer ${access_token}` },
		signal: AbortSignal.timeout(DELETION_LIMIT_MS),
	});
	if (!response.ok) throw new Error(`The service refused: ${response.status}`);
}
/** Also asked after a deletion, whose answer can get lost on its way. */
export async function isAccountGone(): Promise<boolean> {
	const client = await getHostedAuthClient();
	return (await client?.getUser())?.error?.code === "user_not_found";
}
