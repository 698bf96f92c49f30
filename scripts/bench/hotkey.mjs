import x11 from "x11";
import { isQuick, load, median } from "./tools.mjs";

export const name = "hotkey";

const ROUNDS = isQuick ? 1 : 40;
/** Presses in shorter order count as one. */
const PAUSE_MS = 200;
const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));
const now = () => performance.timeOrigin + performance.now();

/** From the key press to the overlay's event, beside a bare message from the main process to that page. */
export async function run(print) {
	const { startDesktop, until } = await load("testing/testDesktop.ts");
	const { startApp } = await load("testing/testApp.ts");
	const desktop = await startDesktop();
	try {
		const app = await startApp({ desktop, env: { START_MINIMIZED: "true" } });
		await until(() => app.main(({ made }) => made.hotkeyManager.getActiveHotkey() === "F8"));
		await until(() => app.page("mainWindow", "document.querySelector('.mic') !== null"));
		await app.page("mainWindow", TAKE_TIMES);
		const press = await openKeyboard(desktop.env.DISPLAY, "F8");
		const ours = [];
		const bare = [];
		for (let round = 0; round <= ROUNDS; round++) {
			const pressedAt = now();
			press();
			const heardAt = await until(() => app.page("mainWindow", `heardAt > ${pressedAt} && heardAt`));
			const bareMs = await app.main(sendBare);
			await wait(PAUSE_MS);
			if (round === 0) continue;
			ours.push(heardAt - pressedAt);
			bare.push(bareMs);
		}
		await app.quit();
		const ratio = (median(ours) / median(bare)).toFixed(1);
		print(
			`from the key press to the overlay's event: ${median(ours).toFixed(1)} ms, bare message ${median(bare).toFixed(1)} ms, ratio ${ratio} (target: under 15 ms)`,
		);
	} finally {
		await desktop.end();
	}
}

/** The microphone never opens, so that no press has to wait for a recording. */
const TAKE_TIMES = `
	navigator.mediaDevices.getUserMedia = () => new Promise(() => {});
	window.heardAt = 0;
	appBridge.onToggleDictation(() => (heardAt = performance.timeOrigin + performance.now())); 0`;

async function sendBare({ made }) {
	const sentAt = performance.timeOrigin + performance.now();
	return (
		(await made.windowManager.mainWindow.page.run("performance.timeOrigin + performance.now()")) - sentAt
	);
}

/** Presses a key as a keyboard would. A program that does it would first have to start. */
function openKeyboard(display, key) {
	const keysym = 0xffbd + Number(key.slice(1));
	return new Promise((resolve, reject) => {
		const client = x11.createClient(
			{ display },
			(error, { client: x, min_keycode: first, max_keycode: last }) => {
				if (error) return reject(error);
				x.require("xtest", (_error, test) =>
					x.GetKeyboardMapping(first, last - first + 1, (_failure, keyboard) => {
						const code = first + keyboard.findIndex((symbols) => symbols.includes(keysym));
						resolve(() => {
							for (const type of [test.KeyPress, test.KeyRelease]) test.FakeInput(type, code, 0, 0, 0, 0);
						});
					}),
				);
			},
		);
		client.on("error", reject);
	});
}
