import { createShell } from "#shell/createShell.ts";

/** Two windows without anything behind them: what a start can't do without. Prints when the second was painted. */
const [, , folder = ""] = process.argv;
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
const open = async () => {
	const window = shell.windows.create({ width: 520, height: 400 });
	const painted = new Promise<number>((resolve) => {
		window.once("ready-to-show", () => {
			window.show();
			resolve(Date.now());
		});
	});
	await window.page.loadApp();
	return painted;
};
const times = await Promise.all([open(), open()]);
process.stdout.write(`${Math.max(...times)}\n`);
shell.app.quit();
