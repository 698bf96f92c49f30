import { createShell } from "#shell/createShell.ts";
import { silentLog } from "./silentLog.ts";

/** The shell in a process of its own, with the page of the folder that the command names and no application behind it. */
export const startBareShell = (folder = process.argv[2] ?? "") =>
	createShell({
		platform: process.platform,
		environment: process.env,
		argv: process.argv,
		version: "1.0.0",
		packaged: false,
		paths: { app: folder, resources: null, appData: folder, page: folder, bridge: `${folder}/bridge.js` },
		log: silentLog,
		exitProcess: process.exit,
		onWindowsLost: () => process.exit(1),
	});
