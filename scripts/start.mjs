// npm start: everything a fresh clone needs, then the application itself.
import { join } from "node:path";
import { ensureBrowser, ensureBuild, ensureNode, ensurePackages, ensureScreen, root, say } from "./setup.mjs";

const isDevelopment = process.argv.includes("--dev");
ensureNode();
ensurePackages();
ensureBrowser();
ensureBuild();
if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY && process.platform === "linux") {
	await ensureScreen();
	say(`No screen found: Corvalen runs on a virtual one, ${process.env.DISPLAY}.`);
}
process.env.NODE_ENV = isDevelopment ? "development" : "production";
if (isDevelopment) {
	const { createServer } = await import("vite");
	const port = Number(process.env.CORVALEN_DEV_SERVER_PORT) || 5183;
	const server = await createServer({
		configFile: join(root, "vite.config.ts"),
		server: { host: "127.0.0.1", port, strictPort: true },
	});
	await server.listen();
	process.env.CORVALEN_DEV_SERVER_PORT = String(port); // where the application looks for it
	process.removeAllListeners("SIGTERM"); // it would end the process before the application has saved anything
} else {
	process.env.CORVALEN_PACKAGED = "true";
}
await import(join(root, "dist", "main", "main.js"));
