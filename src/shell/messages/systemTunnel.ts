import { type ClientRequestArgs, request } from "node:http";
import type { Duplex } from "node:stream";
import { type ConnectionOptions, connect } from "node:tls";

type Connect = (options: ClientRequestArgs, done: (error: Error | null, socket: Duplex) => void) => undefined;

/** The way of a protected connection through the proxy that the system names; undefined: straight there. */
export function findSystemTunnel(host: string, env: NodeJS.ProcessEnv = process.env): Connect | undefined {
	const proxy = env.https_proxy ?? env.HTTPS_PROXY;
	if (!proxy || isExempt(host, env.no_proxy ?? env.NO_PROXY ?? "")) return undefined;
	return (options, done) => {
		const { hostname, port, username, password } = new URL(proxy);
		const fail = (error: Error) => done(error, undefined as never);
		const target = `${host}:${options.port ?? 443}`;
		const login = Buffer.from(`${decodeURIComponent(username)}:${decodeURIComponent(password)}`);
		const headers = {
			Host: target,
			...(username && { "Proxy-Authorization": `Basic ${login.toString("base64")}` }),
		};
		request({ hostname, port: port || 80, method: "CONNECT", path: target, headers })
			.once("connect", ({ statusCode }, socket) => {
				if (statusCode !== 200) {
					socket.destroy();
					return fail(new Error(`The proxy refuses the way to ${host}: ${statusCode}`));
				}
				done(null, connect({ ...(options as ConnectionOptions), path: undefined, socket, servername: host }));
			})
			.once("error", fail)
			.end();
	};
}

/** "example.org" also stands for what lies below it. */
function isExempt(host: string, exceptions: string): boolean {
	const names = exceptions.split(/[\s,]+/).map((name) => name.replace(/^\*?\./, "").replace(/:\d+$/, ""));
	return names.some((name) => name === "*" || (name !== "" && (host === name || host.endsWith(`.${name}`))));
}
