import { LOCAL_MCP_SERVER_ENABLED } from "#config/productFeatures.ts";
import { LocalMcpServer } from "#helpers/chat/localMcpServer.ts";
import { McpServerKey } from "#helpers/chat/mcpServerKey.ts";
import { CliBridge } from "#helpers/cli/cliBridge.ts";
import { IPCHandlers } from "#helpers/ipc/ipcHandlers.ts";
import { getLinuxSessionInfo } from "#utils/insertion/linuxSession.ts";
import { keyManagers } from "./managers/keyManagers.ts";
import type { MadeBy } from "./recipe.ts";
import { startAgain } from "./singleInstance.ts";

/**
 * What the application consists of, made in this order before the first window exists. Each part stands once, with its
 * end: the first ones in `managers/appManagers.ts`, then file by file, each going on from the one before. Only what must
 * happen before another part is made happens here; the rest of the start is `startApp`.
 */
export const managers = keyManagers
	.add("mcpServerKey", ({ integrationCredentials }) => new McpServerKey(integrationCredentials))
	.add("localMcpServer", (made, { shell, running }) => {
		if (!LOCAL_MCP_SERVER_ENABLED) return null;
		const stop = (server: LocalMcpServer) => server.stop();
		return running.own(new LocalMcpServer(made, shell.app.version), { stop, wipe: { "MCP stop": stop } });
	})

	.add(
		"ipcHandlers",
		(made, { shell, running, protocol, isProtocolRegistered }) =>
			new IPCHandlers({
				...shell,
				...made,
				...made.broadcasting,
				running,
				oauthProtocolRegistered: isProtocolRegistered,
				oauthProtocol: protocol,
				getOAuthRedirectUrl: () => made.signInReturn.url,
				startAgain: () => startAgain(shell.app),
				getSystemAudioAccess: made.systemAudioPlan.getSystemAudioAccess,
				linuxSession: getLinuxSessionInfo(process.env),
			}),
	)
	.add("cliBridge", (made, { running }) =>
		running.own(new CliBridge(made), { stop: (bridge) => bridge.stop() }),
	);
export type Managers = MadeBy<typeof managers>;
