/*
 * Makes, stores and reads the one key that opens the local server. Callers use ensure to get a key
 * whether or not there is one, and regenerate to replace it; both hand out a key only after the
 * credentials have kept it.
 */
import { randomBytes } from "node:crypto";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { IntegrationCredentials } from "#helpers/integrations/integrationCredentials.ts";
import type { Log } from "#utils/lib/log.ts";

const SLUG = "local-mcp";
const KEY_PREFIX = "tmk_local_";

type StoredKey = { success: true; key: string } | { success: false; code: string };

/** What other programs must show before they may read notes. It holds until the user makes a new one. */
export class McpServerKey {
	constructor(
		private readonly credentials: Pick<IntegrationCredentials, "get" | "set" | "isSecureStorageAvailable">,
		private readonly log: Pick<Log, "warn"> = debugLogger,
	) {}

	get(): string | null {
		// A missing record, another type or an empty string all count as no key, so ensure makes a
		// new one.
		const { key } = (this.credentials.get(SLUG) ?? {}) as { key?: unknown };
		return typeof key === "string" && key ? key : null;
	}
	async ensure(): Promise<StoredKey> {
		const key = this.get();
		return key ? { success: true, key } : this.regenerate();
	}
	async regenerate(): Promise<StoredKey> {
		// 32 random bytes give 64 hex digits after the prefix.
		const key = KEY_PREFIX + randomBytes(32).toString("hex");
		const record = { version: 1, key, createdAt: new Date().toISOString() };
		// Overwrites the record, so the former key can't be read again.
		const kept = await this.credentials.set(SLUG, record);
		if (kept.success) return { success: true, key };
		this.log.warn("MCP server key write failed", kept.code, "mcp-server");
		return kept;
	}
	isSecureStorageAvailable(): boolean {
		return this.credentials.isSecureStorageAvailable();
	}
}

/** Enough to tell two keys apart. */
export const maskKey = (key: string): string => `${KEY_PREFIX}${"•".repeat(8)}${key.slice(-4)}`;
