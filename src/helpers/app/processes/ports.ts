import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { errorCode } from "#utils/lib/errorMessage.ts";

/** A server may bind any of these; whoever holds one of them would get its requests or stop it from starting. */
const ADDRESSES = ["0.0.0.0", "::", "127.0.0.1"];
/** A machine without IPv6 has nobody there who could hold the port. */
const NO_SUCH_ADDRESS: readonly (string | undefined)[] = ["EAFNOSUPPORT", "EADDRNOTAVAIL"];

export async function isPortAvailable(port: number): Promise<boolean> {
	for (const address of ADDRESSES) {
		const failure = await tryToListen(port, address);
		if (failure && !(address === "::" && NO_SUCH_ADDRESS.includes(errorCode(failure)))) return false;
	}
	return true;
}

const tryToListen = (port: number, address: string): Promise<Error | null> =>
	new Promise((resolve) => {
		const server = createServer();
		server.once("error", resolve);
		server.listen(port, address, () => server.close(() => resolve(null)));
	});

/** Any other where these are all taken, as by somebody else on this computer. */
export async function findAvailablePort(first: number, last: number): Promise<number> {
	for (let port = first; port <= last; port++) if (await isPortAvailable(port)) return port;
	const server = createServer().listen(0);
	await once(server, "listening");
	const { port } = server.address() as AddressInfo;
	await new Promise((next) => server.close(next));
	return port;
}
