// npm run dev: live pages, and an application that starts anew when the files of its main process change.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join, relative } from "node:path";
import { prepareSpeech } from "./setup/speech.mjs";
import { ensureScreen, prepare, root, say } from "./setup.mjs";

const prepared = prepare();
prepareSpeech();
await prepared;
await ensureScreen();
process.env.NODE_ENV = "development";
const { createBuilder, createServer } = await import("vite");
const configFile = join(root, "vite.config.ts");
const port = Number(process.env.CORVALEN_DEV_SERVER_PORT) || 5183;
const hmr = { protocol: "ws", host: "localhost", clientPort: port }; // pages have an address of their own, with no port
const pages = await createServer({ configFile, server: { host: "127.0.0.1", port, strictPort: true, hmr } });
await pages.listen();

let app;
let isRestarting = false;
const start = () => {
	const env = { ...process.env, CORVALEN_DEV_SERVER_PORT: String(port) }; // where it looks for its pages
	app = spawn(process.execPath, [join(root, "dist/main/main.js"), ...process.argv.slice(2)], {
		env,
		stdio: "inherit",
	});
	app.once("exit", (code) => {
		if (!isRestarting) process.exit(code ?? 0);
	});
};
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => app.kill("SIGTERM")); // it saves first

/** A faulty file leaves the running one alone. */
async function restart() {
	isRestarting = true;
	try {
		const builder = await createBuilder({ configFile, logLevel: "error" });
		await builder.build(builder.environments.main);
		const exited = app.exitCode === null ? once(app, "exit") : undefined;
		app.kill("SIGTERM");
		await exited;
		start();
	} catch (error) {
		say(error.message);
	}
	isRestarting = false;
}

const MAIN_FOLDERS = /^src\/(?!renderer|testing)[^.]+\.(?!test\.)(ts|json)$/;
let timer;
let restarted = Promise.resolve();
pages.watcher.add(join(root, "src"));
pages.watcher.on("change", (file) => {
	if (!MAIN_FOLDERS.test(relative(root, file))) return;
	clearTimeout(timer);
	timer = setTimeout(() => {
		restarted = restarted.then(restart); // one at a time
	}, 200);
});
start();
