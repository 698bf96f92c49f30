import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

interface ReturnNeeds {
	/** Only a return that carries it is taken. */
	state: string;
	timeoutMs: number;
	/** Sends the browser to the sign-in, which comes back to `redirectUri`. */
	open(redirectUri: string): Promise<void>;
}
interface Returned {
	values: URLSearchParams;
	redirectUri: string;
	/** The browser waits for it. */
	response: ServerResponse;
}

/** Listens on this computer until the browser comes back from a sign-in, and no longer. */
export function waitForReturn({ state, timeoutMs, open }: ReturnNeeds): Promise<Returned> {
	return new Promise((resolve, reject) => {
		let redirectUri = "";
		let isOver = false;
		const end = (): void => {
			isOver = true;
			clearTimeout(timer);
			server.close();
		};
		const fail = (error: Error): void => {
			end();
			reject(error);
		};
		const timer = setTimeout(() => fail(new Error("OAuth flow timed out")), timeoutMs);
		const server = createServer((request, response) => {
			response.setHeader("connection", "close");
			const values = new URLSearchParams(request.url?.split("?")[1]);
			const isReturn = values.get("state") === state && (values.has("error") || values.has("code"));
			if (isOver || !isReturn) {
				response.writeHead(400, { "content-type": "text/html" }).end("<h1>Invalid request.</h1>");
				return;
			}
			end();
			resolve({ values, redirectUri, response });
		});
		server.on("error", fail);
		server.listen(0, "127.0.0.1", () => {
			redirectUri = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
			open(redirectUri).catch(fail);
		});
	});
}
