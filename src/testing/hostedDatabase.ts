import { createServer } from "node:http";
import type { AddressInfo } from "node:net";

/** The maker's hosted database: answers each table with its rows, or with a failure in the real one's form. */
export async function startHostedDatabase(tables: Record<string, object[] | { message: string }>) {
	/** What it was asked for, in order. */
	const asked: URL[] = [];
	const server = createServer(({ url = "", headers }, response) => {
		const address = new URL(url, "http://localhost");
		asked.push(address);
		const isKnown = headers.apikey === "public" && headers.authorization === "Bearer public";
		const rows = isKnown
			? tables[address.pathname.replace("/rest/v1/", "")]
			: { message: "No API key found" };
		response.writeHead(Array.isArray(rows) ? 200 : 400, { "content-type": "application/json" });
		response.end(
			JSON.stringify(rows ?? { code: "PGRST205", details: null, hint: null, message: "No such table" }),
		);
	});
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	return {
		tables,
		asked,
		env: {
			SUPABASE_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
			SUPABASE_ANON_KEY: "public",
		},
		stop: () => new Promise((resolve) => server.close(resolve).closeAllConnections()),
	};
}
