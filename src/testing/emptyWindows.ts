import { startBareShell } from "./bareShell.ts";

/** Two windows without anything behind them: what a start can't do without. Prints when the second was painted. */
const shell = startBareShell();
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
