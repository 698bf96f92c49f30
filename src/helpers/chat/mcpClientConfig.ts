import { join } from "node:path";
import { resolveResourcePath } from "#helpers/app/processes/binaries.ts";
import type { ShellApp } from "#types/shell.ts";

/** The program that clients start, which passes their requests on to the running application. */
export const resolveShimPath = (app: Pick<ShellApp, "appPath" | "resourcesPath">): string | null =>
	resolveResourcePath(join("mcp", "corvalen-mcp-stdio"), app);

/** What users paste into the configuration of an MCP client. */
export const buildClientConfigSnippet = (executable: string, shimPath: string, key: string): string =>
	JSON.stringify(
		{
			mcpServers: {
				corvalen: {
					command: executable,
					args: [shimPath],
					env: { CORVALEN_RUN_AS_SCRIPT: "1", CORVALEN_MCP_KEY: key },
				},
			},
		},
		null,
		2,
	);
