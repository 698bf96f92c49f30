/*
 * Works the application's windows as a user would, by clicking on names, filling in fields and
 * typing, so that tests can choose engines and read back what is shown. Most steps wait until
 * their effect is visible, because the next key or click would otherwise land in the wrong place.
 * Settings also arrive by two other ways: keep writes them as another window would, and follow
 * changes what the account holds and reloads the panel. The latter counts on an account that
 * already has settings, as it does after signIn and a first agreement.
 */
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { DictationDesk } from "./dictationDesk.ts";
import { ADA, type startAccounts } from "./standInAccounts.ts";
import { until } from "./testDesktop.ts";

/** Servers of the user's own. */
export type Server = "A" | "B";
/**
 * Derived from the function, so that a new method needs no second declaration.
 */
export type EngineDesk = ReturnType<typeof openEngineDesk>;

/** Chooses who hears and who reads, in all the ways that people have. */
export function openEngineDesk(
	{ app, choose: keep }: DictationDesk,
	accounts: Awaited<ReturnType<typeof startAccounts>>,
	urls: Record<Server, string>,
) {
	const wizard = "modelWizardWindow";
	const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
	const press = (...keys: string[]) => app.desktop.run("xdotool", "key", "--delay", "5", ...keys);
	// The two dashes end xdotool's options, so words may begin with a dash themselves.
	const type = (words: string) => app.desktop.run("xdotool", "type", "--delay", "5", "--", words);
	/** Whatever has this name, or begins with it. */
	const click = (name: string, window: keyof HeldWindows = "controlPanelWindow") =>
		until(
			() =>
				app.page(
					window,
					`(() => {
						const isIt = (one) => [one.ariaLabel, one.innerText.trim().split("\\n")[0]].includes(${JSON.stringify(name)});
						const found = [...document.querySelectorAll("button, [role=radio], [role=tab], [role=menuitem]")]
							.findLast((one) => isIt(one) && !one.disabled);
						found?.click();
						return found !== undefined;
					})()`,
				),
			name,
		);
	// Finds the field through its label's exact text. Selecting first makes the inserted text
	// replace the old value, and execCommand raises input events as typing does. Label and value
	// are pasted between double quotes, so neither may contain a double quote or a backslash.
	const fill = (label: string, value: string) =>
		until(
			() =>
				app.page(
					wizard,
					`(() => {
						const labels = [...document.querySelectorAll("label")];
						const field = document.getElementById(labels.find((one) => one.innerText === "${label}")?.htmlFor);
						field?.select();
						return field && document.execCommand("insertText", false, "${value}");
					})()`,
				),
			label,
		);

	const isPanelOpen = () => until(() => panel("document.querySelector('.statusbar') !== null"), "the panel");
	/** The window that had the keyboard may have just closed. */
	const takeKeyboard = async () => {
		// The focus arrives some time after it was asked for, and keys that are sent earlier would
		// go to another window.
		await app.main(({ made }) => made.windowManager.controlPanelWindow?.focus());
		await until(() => panel("document.hasFocus()"), "the keyboard in the panel");
	};
	const reload = async () => {
		// The mark vanishes with the old page. Without it, the status bar of the page that is
		// about to go could pass for that of the new one.
		await panel("void (window.isOld = true)");
		await app.main(({ made }) => made.windowManager.controlPanelWindow?.page.reload());
		await until(() => panel("!window.isOld"), "a new page");
		await isPanelOpen();
	};
	/** Plays the user's browser, too. */
	const signIn = async () => {
		// Keeps the address instead of opening a browser. The environment serves as storage
		// because separate app.main calls share no variables.
		await app.main(({ shell }) => {
			shell.system.openExternal = async (url) => void Object.assign(process.env, { OPENED_URL: url });
		});
		await click("Continue with Google");
		const url = await until(() => app.main(() => process.env.OPENED_URL));
		// A second sign-in, as in changeAccount, would otherwise find the address of the first.
		await app.main(() => delete process.env.OPENED_URL);
		// The redirect is not followed by itself: its target is read from the header and then
		// fetched, as the user's browser would do.
		const { headers } = await fetch(url, { redirect: "manual" });
		await fetch(headers.get("location") ?? "");
		await until(() => app.main(({ made }) => made.tokenStore.isSignedIn()), "a session");
		// Stored before the reload, so that the new page finds it when it starts.
		await panel("void (localStorage.onboardingCompleted = 'true')");
		await reload();
		// Words come without a summary, a paste or a notice of their own; conversations are heard live, by whoever can.
		await keep({
			agentName: "Office",
			autoBrewNewNotesDefault: false,
			autoPasteEnabled: false,
			dictationDestination: "paste",
			languageModelSkipped: true,
			noteBatchTranscriptionEnabled: false,
			speakerDiarizationEnabled: false,
			speakRecordingNotice: false,
		});
	};

	// Visits both tabs within one opening of the settings and runs the work on each, after the tab
	// was clicked.
	const inSettings = async (work: (tab: "Speech-to-Text" | "Language Models") => Promise<unknown>) => {
		await app.main(({ made }) => made.windowManager.openSettings());
		await click("Model Selection");
		for (const tab of ["Speech-to-Text", "Language Models"] as const) {
			await click(tab);
			await work(tab);
		}
		await click("Close");
	};
	const choose = (provider: string, speechModel: string, textModel: string) =>
		inSettings(async (tab) => {
			await click(provider);
			const model = tab === "Speech-to-Text" ? speechModel : textModel;
			// Without a model name the provider is clicked and its model left as it is, which is
			// how goHome uses this.
			if (model) await click(model);
		});

	const openPresets = async () => {
		await takeKeyboard();
		await panel("document.querySelector('.statusbar button').click()");
		await until(() => panel("document.querySelector('.menu .select') !== null"), "the presets");
	};

	/** Another computer of the same account has chosen. */
	const follow = async (chosen: Record<string, unknown>) => {
		// True once the providers last agreed on with the account equal those stored here.
		// Changing the account sooner could collide with a choice that is still on its way there.
		const isAgreedOn = () =>
			panel(`(() => {
				const { texts } = JSON.parse(localStorage["settingsBackup.agreed"]);
				return ["cloudTranscriptionProvider", "textAgentProvider"].every((name) => texts[name] === localStorage[name]);
			})()`);
		await until(isAgreedOn, "an account that knows this computer's choice");
		// Changed in place: names that are not given keep their values.
		Object.assign(accounts.settings!, chosen);
		await reload();
		// The request is granted when whoever holds this lock has let go of it, so a backup that
		// is under way in the page is over when this resolves.
		await panel("navigator.locks.request('settings-backup', () => 0)");
	};

	return {
		click,
		press,
		type,
		takeKeyboard,
		signIn,
		/** Somebody else works at this computer from now on. */
		async changeAccount() {
			for (const name of ["Account", "Sign out"]) await click(name);
			await until(() => panel("document.body.innerText.includes('Continue with Google')"), "the sign-in");
			// Swapped only once the sign-out is visible. The new account starts without settings,
			// so it holds nothing that the person before had chosen.
			Object.assign(accounts, { account: { ...ADA, id: "bob", email: "bob@example.org" }, settings: null });
			await signIn();
		},

		/** In the settings: a service's tab, then one of its models. */
		choose,
		async goHome() {
			await choose("Local", "", "");
			await keep({ languageModelSkipped: true });
		},
		/** In the set-up: the address of a server, and a key for it. */
		async goTo(server: Server, roles: readonly ("stt" | "llm")[] = ["stt", "llm"]) {
			for (const role of roles) {
				await app.main(({ made }, asked) => made.windowManager.showModelWizardWindow(asked), {
					role,
					source: "engine",
				} as const);
				const isOwn = `document.querySelector('[aria-label="Your own provider"]').ariaPressed === "true"`;
				// The click is repeated until the button shows as pressed, so one that came too
				// early does no harm.
				await until(
					async () => (await click("Your own provider", wizard)) && app.page(wizard, isOwn),
					"the choice of a provider",
				);
				for (const name of ["Next", "Custom"]) await click(name, wizard);
				await fill("Endpoint URL", urls[server]);
				await fill("Model", "qwen3:4b");
				// One that was typed for the same server before may just be coming back.
				const opener = `document.querySelector('[aria-label$="API key"]:is([aria-label^=Add], [aria-label^=Edit])')`;
				// A click returns undefined, so the comparison is true as soon as the button was
				// there to be pressed.
				await until(() => app.page(wizard, `${opener}.click() === undefined`), "the way to a key");
				const isInField = "document.hasFocus() && document.activeElement.type === 'password'";
				await until(() => app.page(wizard, isInField), "the field for a key");
				// The key names server and role, such as "A's stt key", so a key that turns up in
				// the wrong place can be told apart.
				await type(`${server}'s ${role} key`);
				await press("Return");
				await until(() => app.page(wizard, `${opener} !== null`), "the key");
				for (const name of ["Next", "Finish"]) await click(name, wizard);
				const isOpen = () => app.main(({ made }) => made.windowManager.isModelWizardVisible());
				// The next role opens the same window again, so this one has to be gone first.
				await until(async () => !(await isOpen()), "the end of the set-up");
			}
		},
		async savePreset(name: string) {
			await openPresets();
			await click("Save current as preset…");
			await until(() => panel("document.activeElement.placeholder === 'Preset name'"), "the field");
			await type(name);
			await press("Return", "Escape");
		},
		async applyPreset(name: string) {
			await openPresets();
			await panel("document.querySelector('.menu .select').click()");
			await click(name);
		},
		follow,
		followToGroq: () =>
			follow({
				useLocalWhisper: false,
				transcriptionMode: "providers",
				cloudTranscriptionProvider: "groq",
				cloudTranscriptionModel: "whisper-large-v3",
				cloudTranscriptionBaseUrl: "",
				textAgentMode: "providers",
				textAgentProvider: "groq",
				textAgentModel: "openai/gpt-oss-20b",
				textAgentCloudBaseUrl: "",
				textAgentRemoteUrl: "",
			}),

		/** What the status bar says of both. */
		async readStatus() {
			await takeKeyboard();
			await panel("document.querySelector('.statusbar button').click()");
			const text = await until(
				() => panel<string>("document.querySelector('.menu')?.innerText"),
				"the engines",
			);
			// The menu's text was taken before, as this closes it.
			await press("Escape");
			return text;
		},
		async readSettings() {
			const texts: string[] = [];
			await inSettings(async () => {
				const lines = `[...document.querySelectorAll(".settings :is(small, p)")].map(({ innerText }) => innerText)`;
				texts.push(...(await panel<string[]>(lines)));
			});
			// Other lines of the two tabs are dropped: "Speech-to-Text: X" stays, a line of help
			// goes. The rest is joined with commas into one string.
			return texts.filter((line) => /^(Speech-to-Text|Language Models|Endpoint URL):/.test(line)).join();
		},
	};
}
