import type { PostgrestClient } from "@supabase/postgrest-js";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import { getHostedAuthKey, getHostedAuthUrl } from "./cloudAddresses.ts";

const REQUEST_LIMIT_MS = 15_000;
/** The database's own code for it. */
const ROW_EXISTS = "23505";
const scope = "supabase";

export interface UserSettings {
	settings: Record<string, unknown>;
	updatedAt: string;
}

/** Reads and writes what belongs to the owner of this token. Null where no database is set up. */
export async function getHostedDbClient(accessToken: string): Promise<PostgrestClient | null> {
	const url = getHostedAuthUrl();
	const key = getHostedAuthKey();
	if (!url || !key) {
		debugLogger.info(
			"Supabase client not initialized — SUPABASE_URL or SUPABASE_ANON_KEY not set",
			undefined,
			scope,
		);
		return null;
	}
	const { PostgrestClient } = await import("@supabase/postgrest-js");
	return new PostgrestClient(`${url}/rest/v1`, {
		headers: { apikey: key, authorization: `Bearer ${accessToken}` },
		fetch: (address, init) => proxyFetch(address as string, init as Parameters<typeof proxyFetch>[1]),
		timeout: REQUEST_LIMIT_MS,
		retry: false, // whoever asks does so again
	});
}

/** Null: the account has none yet. A failure is thrown, or a new computer's settings would replace what can't be read now. */
export async function pullUserSettings(userId: string, accessToken: string): Promise<UserSettings | null> {
	const client = await getHostedDbClient(accessToken);
	if (!client) throw new Error("Supabase client not initialized");
	const { data, error } = await client
		.from("user_settings")
		.select("settings_json,updated_at")
		.eq("user_id", userId)
		.maybeSingle();
	if (error) throw new Error(error.message);
	return data && { settings: data.settings_json, updatedAt: data.updated_at };
}

/**
 * Answers the time that the row now bears. Null: another computer has written since `seenAt`, or the first row, which
 * nobody has seen.
 */
export async function pushUserSettings(
	userId: string,
	settings: Record<string, unknown>,
	accessToken: string,
	seenAt?: string,
): Promise<string | null> {
	const client = await getHostedDbClient(accessToken);
	if (!client) throw new Error("Supabase client not initialized");
	const row = { user_id: userId, settings_json: settings, updated_at: new Date().toISOString() };
	const table = client.from("user_settings");
	const write = seenAt ? table.update(row).eq("user_id", userId).eq("updated_at", seenAt) : table.insert(row);
	const { data, error } = await write.select("updated_at");
	if (error && error.code !== ROW_EXISTS) throw new Error(error.message);
	return data?.[0]?.updated_at ?? null;
}
