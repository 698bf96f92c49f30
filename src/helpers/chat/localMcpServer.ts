type Started = { success: true; port: number } | { success: false; code: string; error: string };

/** Other programs can't search the notes yet. */
export class LocalMcpServer {
	async start(): Promise<Started> {
		return { success: false, code: "UNAVAILABLE", error: "The local tool server isn't available yet." };
	}
	async stop(): Promise<void> {}
}
