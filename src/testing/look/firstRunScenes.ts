/*
 * Opens the panel as it looks before onboarding is done. The scenes first write the onboarding
 * keys into localStorage through the main window, then replace the panel's window, so that the new
 * page starts from those values. Two bases, one without and one with an account service in the
 * environment, are spread into the list and varied by size and by the script that walks through
 * the steps.
 */
import type { Scene } from "./scene.ts";

const size = { width: 1280, height: 800 };
const small = { width: 1024, height: 640 };

/** As a new user meets the panel. */
const firstRun: Omit<Scene, "name"> = {
	query: "panel=true",
	open: async ({ made }) => {
		const { windowManager } = made;
		await windowManager.mainWindow?.page.run(
			`Object.assign(localStorage, { onboardingCompleted: "", onboardingCurrentStep: "0", micPermissionGranted: "" })`,
		);
		// An open panel has already read the old values, so it has to go before a new one is
		// created.
		windowManager.controlPanelWindow?.destroy();
		await windowManager.createControlPanelWindow();
	},
	shows: ".welcome h1",
	resized: size,
};

/** With an address to sign in to, where nobody answers. */
const account: Omit<Scene, "name"> = {
	...firstRun,
	open: async ({ made }) => {
		const { windowManager } = made;
		// Leaves micPermissionGranted as it is, unlike the scene above.
		await windowManager.mainWindow?.page.run(
			`Object.assign(localStorage, { onboardingCompleted: "", onboardingCurrentStep: "0" })`,
		);
		windowManager.controlPanelWindow?.destroy();
		const site = "http://127.0.0.1:9";
		const build = { SUPABASE_URL: site, SUPABASE_ANON_KEY: "public", TERMS_URL: site, PRIVACY_URL: site };
		Object.assign(process.env, build);
		await windowManager.createControlPanelWindow();
		// The addresses are needed while the window is created. Deleting them keeps later scenes
		// from opening with them, and also clears the SUPABASE_URL that integrations-connect sets.
		for (const name of Object.keys(build)) delete process.env[name];
	},
};

/** Goes on by so many steps. Without a microphone one may, too. */
const passSteps = (count: number) => `(async () => {
	const pause = () => new Promise((next) => setTimeout(next, 200));
	const press = async (selector) => {
		while (!document.querySelector(selector)) await pause();
		document.querySelector(selector).click();
		await pause();
	};
	await press(".welcome footer .btn-quiet");
	if (${count} === 1) return;
	await press(".welcome .setting .btn");
	await press(".dialog .btn-primary");
	await press(".welcome footer .btn-primary:enabled");
})()`;

/** Whatever comes after them would meet the first run, too. */
export const FIRST_RUN_SCENES: Scene[] = [
	{ name: "firstRun", ...firstRun },
	{ name: "firstRun-small", ...firstRun, resized: small },
	{
		name: "firstRun-tiers",
		...firstRun,
		act: `document.querySelector(".welcome footer .btn-primary").click()`,
	},
	{ name: "firstRun-permissions", ...firstRun, act: passSteps(1) },
	{ name: "firstRun-permissions-small", ...firstRun, act: passSteps(1), resized: small },
	{ name: "firstRun-activation", ...firstRun, act: passSteps(2) },
	{ name: "firstRun-activation-small", ...firstRun, act: passSteps(2), resized: small },
	{ name: "firstRun-account", ...account },
	{ name: "firstRun-account-small", ...account, resized: small },
];
