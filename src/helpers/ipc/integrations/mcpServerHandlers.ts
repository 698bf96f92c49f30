/*
 * Lets the windows switch the local MCP server on and off, read or renew its key, and get the
 * configuration text for a client program. readStatus gathers the server, the key store and the
 * saved setting into one picture; after a switch or a new key, tellStatus sends that picture to
 * the windows and returns it to the asker. The full key leaves through mcpServerGetKey,
 * mcpServerGetConfigSnippet and mcpServerRegenerateKey, while the status carries the masked one.
 */
import type { integrations } from "#bridge/contract/integrations.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { LocalMcpServer } from "#helpers/chat/localMcpServer.ts";
import { buildClientConfigSnippet, resolveShimPath } from "#helpers/chat/mcpClientConfig.ts";
import { type McpServerKey, maskKey } from "#helpers/chat/mcpServerKey.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { McpServerStatus } from "#types/integrations.ts";
import type { ShellApp } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";

export interface McpServerNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	/** Null: this build has none. */
	localMcpServer: LocalMcpServer | null;
	mcpServerKey: McpServerKey;
	environmentManager: Pick<EnvironmentManager, "getMcpServerEnabled" | "saveMcpServerEnabled">;
	app: Pick<ShellApp, "appPath" | "resourcesPath">;
}

/** What the user decides of the access that other programs have. */
export const mcpServerHandlers = (hub: McpServerNeeds) => {
	const { localMcpServer: server, mcpServerKey, environmentManager } = hub;
	const snippetWith = (key: string, shimPath: string) =>
		buildClientConfigSnippet(process.execPath, shimPath, key);

	const readStatus = (): McpServerStatus => {
		const key = mcpServerKey.get();
		// A null key stays null here, and configSnippet below becomes null with it. The snippet in
		// the status holds the masked key, as the status is broadcast; the usable one comes from
		// mcpServerGetConfigSnippet.
		const maskedKey = key && maskKey(key);
		const shimPath = resolveShimPath(hub.app);
		return {
			available: server !== null,
			enabled: environmentManager.getMcpServerEnabled(),
			...(server?.getStatus() ?? { running: false, port: null }),
			maskedKey,
			hasKey: key !== null,
			shimPath,
			configSnippet: maskedKey && shimPath && snippetWith(maskedKey, shimPath),
			secureStorageAvailable: mcpServerKey.isSecureStorageAvailable(),
		};
	};
	const tellStatus = () => {
		const status = readStatus();
		hub.broadcastToWindows("mcp-server-status-changed", status);
		return { success: true as const, ...status };
	};
	const keepEnabled = (isEnabled: boolean) => {
		const saved = environmentManager.saveMcpServerEnabled(isEnabled);
		// Thrown so that a setting that could not be saved ends the surrounding attempt as a
		// failure, before tellStatus reports the switch as done.
		if (!saved.success) throw new Error(saved.error);
	};
	const refuse = (code: string) => ({ success: false as const, code });
	const label = (failure: string) => ({ failure, scope: "mcp-server" });

	return {
		mcpServerGetStatus: () =>
			attempt(debugLogger, label("Failed to get MCP server status"), () => ({
				success: true as const,
				...readStatus(),
			})),
		mcpServerSetEnabled: (isEnabled) =>
			attempt(debugLogger, label("Failed to toggle MCP server"), async () => {
				if (!server) return refuse("UNAVAILABLE");
				if (isEnabled) {
					// The key must exist before the server can start with it. A failed key or
					// start returns at once, so the setting is not saved as enabled for a server
					// that did not start.
					const stored = await mcpServerKey.ensure();
					if (!stored.success) return stored;
					const started = await server.start(stored.key);
					if (!started.success) return started;
				} else await server.stop();
				keepEnabled(isEnabled);
				return tellStatus();
			}),
		mcpServerGetKey: () =>
			attempt(debugLogger, label("Failed to read MCP server key"), () => {
				const key = mcpServerKey.get();
				return key ? { success: true as const, key } : refuse("NO_KEY");
			}),
		mcpServerGetConfigSnippet: () =>
			attempt(debugLogger, label("Failed to build MCP config snippet"), () => {
				const key = mcpServerKey.get();
				if (!key) return refuse("NO_KEY");
				const shimPath = resolveShimPath(hub.app);
				return shimPath ? { success: true as const, snippet: snippetWith(key, shimPath) } : refuse("NO_SHIM");
			}),
		mcpServerRegenerateKey: () =>
			attempt(debugLogger, label("Failed to regenerate MCP server key"), async () => {
				const made = await mcpServerKey.regenerate();
				if (!made.success) return made;
				// The server got its key at its start, so it has to be handed the new one. In a
				// build without a server this is skipped, and the new key is still returned.
				await server?.setApiKey(made.key);
				return { ...tellStatus(), key: made.key };
			}),
	} satisfies Partial<HandlersOf<typeof integrations>>;
};
