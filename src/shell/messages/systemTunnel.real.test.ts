import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { createServer } from "node:http";
import { createServer as createProtectedServer } from "node:https";
import { type AddressInfo, connect, type Server } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { WebSocket, WebSocketServer } from "ws";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { findSystemTunnel } from "./systemTunnel.ts";

const listen = async (server: Server) => {
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	onTestFinished(() => void server.close());
	return (server.address() as AddressInfo).port;
};

test("a protected socket goes through the proxy, with its login, and fails with its refusal", async () => {
	const folder = temporaryFolder();
	const [key, cert] = [join(folder, "key.pem"), join(folder, "cert.pem")];
	const name = ["-subj", "/CN=speech.invalid", "-addext", "subjectAltName=DNS:speech.invalid"];
	const files = ["-keyout", key, "-out", cert];
	execFileSync("openssl", ["req", "-x509", "-newkey", "rsa:2048", "-nodes", ...files, ...name], {
		stdio: "ignore",
	});
	const ca = readFileSync(cert);
	const service = createProtectedServer({ key: readFileSync(key), cert: ca });
	new WebSocketServer({ server: service }).on("connection", (socket) => socket.send("hello"));
	const servicePort = await listen(service);

	const asked: unknown[] = [];
	const proxy = createServer().on("connect", ({ url, headers }, client) => {
		asked.push([url, headers["proxy-authorization"]]);
		if (url !== "speech.invalid:443") return client.end("HTTP/1.1 403 Forbidden\r\n\r\n");
		const upstream = connect(servicePort, "127.0.0.1", () => client.write("HTTP/1.1 200 OK\r\n\r\n"));
		upstream.pipe(client).pipe(upstream);
		for (const end of [upstream, client]) end.on("error", () => {});
	});
	const env = {
		HTTPS_PROXY: `http://me:secret@127.0.0.1:${await listen(proxy)}`,
		NO_PROXY: "a.test, .b.test",
	};
	const open = (host: string) =>
		new Promise((resolve) => {
			const socket = new WebSocket(`wss://${host}`, {
				ca,
				createConnection: findSystemTunnel(host, env) as never,
			});
			socket.on("message", (data) => {
				socket.terminate();
				resolve((data as Buffer).toString());
			});
			socket.on("error", ({ message }) => resolve(message));
		});
	expect(await open("speech.invalid")).toBe("hello");
	expect(await open("other.invalid")).toBe("The proxy refuses the way to other.invalid: 403");
	const login = `Basic ${Buffer.from("me:secret").toString("base64")}`;
	expect(asked).toEqual([
		["speech.invalid:443", login],
		["other.invalid:443", login],
	]);
	expect(["a.test", "x.b.test", "b.tests"].map((host) => Boolean(findSystemTunnel(host, env)))).toEqual([
		false,
		false,
		true,
	]);
});
