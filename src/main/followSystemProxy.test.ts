/*
 * One local server plays both the proxy and a directly reached destination, so the test needs no
 * outside network. Its list of CONNECT requests shows which addresses went through the proxy.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { getGlobalDispatcher, setGlobalDispatcher } from "undici";
import { expect, onTestFinished, test } from "vitest";
import { followSystemProxy } from "./followSystemProxy.ts";

test("protected addresses are reached through the proxy that the system names, all others directly", async () => {
	const asked: string[] = [];
	const server = createServer((_request, response) => void response.end("direct"));
	// A client asks a proxy for a tunnel to a protected address with CONNECT. Refusing it after
	// noting the target is enough to prove the route.
	server.on("connect", ({ url }, socket) => {
		asked.push(url ?? "");
		socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
	});
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	onTestFinished(() => void server.close());
	// The dispatcher is global to the process and would otherwise stay in force after this test.
	const before = getGlobalDispatcher();
	onTestFinished(() => setGlobalDispatcher(before));

	const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	await followSystemProxy({ HTTPS_PROXY: address, HTTP_PROXY: address, NO_PROXY: "inside.invalid" });
	await expect(fetch("https://models.invalid/file")).rejects.toThrow("fetch failed");
	await expect(fetch("https://inside.invalid/file")).rejects.toThrow("fetch failed"); // there is no such host
	expect(await (await fetch(address)).text()).toBe("direct");
	// Both protected requests fail, so only this list tells them apart: the host in `NO_PROXY`
	// never reached the proxy, nor did the plain HTTP request.
	expect(asked).toEqual(["models.invalid:443"]);
});
