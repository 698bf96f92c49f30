/**
 * In many companies nothing but a proxy leads outside, and the system's variables name it. From then on every `fetch` to a
 * protected address goes that way. Others stay direct: they are engines of this computer or of the same house.
 */
export async function followSystemProxy(env: NodeJS.ProcessEnv = process.env): Promise<void> {
	const httpsProxy = env.https_proxy ?? env.HTTPS_PROXY;
	if (!httpsProxy) return;
	const { EnvHttpProxyAgent, setGlobalDispatcher } = await import("undici"); // most starts do without it
	const noProxy = env.no_proxy ?? env.NO_PROXY ?? "";
	setGlobalDispatcher(new EnvHttpProxyAgent({ httpsProxy, httpProxy: "", noProxy }));
}
