import { writeSync } from "node:fs";
import { createShell } from "#shell/createShell.ts";

/** A main process of its own that opens a window and stays, for tests that kill it. */
const folder = process.argv[2] ?? "";
const nothing = () => {};
const shell = createShell({
	platform: process.platform,
	environment: process.env,
	argv: process.argv,
	version: "1.0.0",
	packaged: false,
	paths: { app: folder, resources: null, appData: folder, page: folder, bridge: `${folder}/bridge.js` },
	log: { trace: nothing, debug: nothing, info: nothing, warn: nothing, error: nothing },
	withoutSecrets: (environment) => environment,
	exitProcess: process.exit,
});
await shell.app.whenReady();
const window = shell.windows.create({ width: 200, height: 100 });
window.once("ready-to-show", () => window.show());
await window.page.loadApp();
writeSync(3, "ready");
