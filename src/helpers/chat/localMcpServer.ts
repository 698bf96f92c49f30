type Started = { success: true; port: number } | { success: false; code: string; error: string };

/** Lets other programs on this machine search the notes. It can't be started yet. */
export class LocalMcpServer {
	async start(_apiKey: string): Promise<Started> {
		return { success: false, code: "UNAVAILABLE", error: "The local tool server isn't available yet." };
	}
	async stop(): Promise<void> {}
}

type StoredKey = { success: true; key: string } | { success: false; code: string };

/** What those programs must show. */
export const mcpServerKey = {
	ensure: async (): Promise<StoredKey> => ({ success: false, code: "UNAVAILABLE" }),
};
