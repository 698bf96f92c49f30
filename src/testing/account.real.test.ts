import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { clickOn } from "./keyboard.ts";
import { ADA, startAccounts } from "./standInAccounts.ts";
import { startKeyring } from "./startKeyring.ts";
import { endSuccessor, startApp, type TestApp } from "./testApp.ts";
import { startDesktop, type TestDesktop, until } from "./testDesktop.ts";

let desktop: TestDesktop;
let accounts: Awaited<ReturnType<typeof startAccounts>>;
let app: TestApp;

// `open` needs `accounts.env`, so the accounts come first. The keyring must run before the
// application starts, or no token files are stored, as the last test shows.
beforeAll(async () => {
	accounts = await startAccounts();
	desktop = await startDesktop();
	await startKeyring(desktop);
	await open();
});
afterAll(async () => {
	await leave();
	await accounts.stop();
});

/**
 * With the `home` of an earlier run the application finds its old storage again. Without one,
 * `firstRun` is undefined and its spread adds nothing.
 */
async function open(home?: string): Promise<void> {
	const firstRun = home && { CORVALEN_TEST_FIRST_RUN: "true" }; // once the user is known, an empty storage has a reason
	app = await startApp({ desktop, home, env: { ...accounts.env, ...firstRun } });
	await app.main(({ shell }) => {
		// No browser opens. The address stays in the environment of the application's process,
		// where `approveInBrowser` picks it up. A new process needs this replacement again.
		shell.system.openExternal = async (url) => void Object.assign(process.env, { OPENED_URL: url });
	});
}
/**
 * The accounts go on running, so that the last test can open a second desktop against the same
 * service.
 */
async function leave(): Promise<void> {
	await app.quit();
	await desktop.end();
}
const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
const sees = (text: string) =>
	until(() => panel(`document.body.innerText.includes(${JSON.stringify(text)})`), text);
const isOpen = () => until(() => panel("document.querySelector('.statusbar') !== null"), "the panel");
const click = (name: string) => clickOn(panel, name);
async function openSettings(section: string): Promise<void> {
	await app.main(({ made }) => made.windowManager.openSettings());
	await until(() => panel("document.querySelector('[role=dialog]') !== null"), "the settings");
	await click(section);
}
/** Plays the user's browser, which the sign-in page sends back. */
async function approveInBrowser(): Promise<string> {
	const url = await until(() => app.main(() => process.env.OPENED_URL));
	// The redirect is not followed by itself, because its target is the way back to the
	// application and its page is what the caller checks.
	const { headers } = await fetch(url, { redirect: "manual" });
	const back = await fetch(headers.get("location") ?? "");
	// A second sign-in in the same process would otherwise take the old address at once.
	await app.main(() => delete process.env.OPENED_URL);
	return back.text();
}
async function signIn(): Promise<void> {
	await click("Continue with Google");
	expect(await approveInBrowser()).toContain("Signed in");
	await isOpen();
}
/** What lies on the disk of tokens. */
const storedTokens = async () => {
	const folder = await app.main(({ shell }) => shell.app.dataPath);
	// Only paths that exist are returned, so an empty list means that neither file was written.
	return ["account-session.bin", "auth-token.bin"].map((name) => join(folder, name)).filter(existsSync);
};
const hasToken = () => app.main(({ made }) => made.tokenStore.isSignedIn());

test("people sign in through their browser; their settings and their session are kept", async () => {
	await signIn();
	expect(await hasToken()).toBe(true);
	const files = await storedTokens();
	expect(files).toHaveLength(2);
	// As latin1 each byte becomes one character, so a readable token would be found even inside a
	// binary file.
	for (const file of files) expect(readFileSync(file, "latin1")).not.toMatch(/refresh_token|e30\./);
	expect(await panel("JSON.stringify(localStorage)")).not.toContain("refresh_token");
	await until(() => accounts.settings?.theme === "light");
});

const themeThere = () => accounts.settings?.theme;

test("a choice made right before the end is there at the next start, here and in the account", async () => {
	await openSettings("Preferences");
	accounts.mood = "silent"; // however long the end takes
	await click("Dark");
	await app.quit();
	accounts.mood = "answers";
	await open(app.home);
	await isOpen();
	// The page must have the theme as soon as the panel is open, while the account may get it
	// later and is waited for.
	expect(await panel("localStorage.theme")).toBe("dark");
	await until(() => themeThere() === "dark");
});

test("with a silent service and an expired token the notes are there at once, and the session goes on later", async () => {
	await app.main(({ made }) => {
		// A time of 1 lies at the very start of 1970, in seconds as well as in milliseconds, so
		// the session has run out by the next start.
		const expired = { ...(JSON.parse(made.accountSession.get() ?? "") as object), expires_at: 1 };
		made.accountSession.set(JSON.stringify(expired));
		made.tokenStore.set("e30.e30.signed");
	});
	await app.quit();
	accounts.mood = "silent";
	await open(app.home);
	await isOpen();
	// The panel is open although no token could be renewed yet. The token comes only after the
	// service answers again.
	expect(await hasToken()).toBe(false);
	accounts.mood = "answers";
	await until(hasToken);
	await isOpen();
});

const notes = () => app.main(({ made }) => made.databaseManager.getNotes().length);

test("an account that can't be deleted leaves everything as it is; one that is deleted leaves nothing", async () => {
	await panel("appBridge.saveNote('Kept', 'words')");
	const before = await notes();
	const remove = async () => {
		await openSettings("Account");
		await click("Delete My Account");
		await click("Delete Everything");
	};
	accounts.deletionStatus = 500;
	await remove();
	await sees("Nothing has been deleted");
	// Both the number of notes and the token are compared, since a refused deletion may touch
	// neither.
	expect([await notes(), await hasToken()]).toEqual([before, true]);
	await click("OK");
	accounts.deletionStatus = 200;
	await remove();
	// The application ends by itself after a deletion, so its exit is awaited and `quit` isn't
	// called.
	expect([await app.exited, accounts.account]).toEqual([0, null]);
	await endSuccessor(app);
	await open(app.home);
	await sees("Sign in to Corvalen");
	// Only the saved note is missing: if a new storage begins with 1 note, `before` was 2 and 1 is
	// left.
	expect([await hasToken(), await notes()]).toEqual([false, before - 1]);
});

test("without a keyring no token lies on the disk; people can leave without a network, and keep their own words", async () => {
	await leave();
	// The deletion before has left no account, so one is put back for the new sign-in.
	Object.assign(accounts, { account: ADA, asked: [] });
	desktop = await startDesktop();
	await open();
	await signIn();
	await until(() => accounts.settings);
	expect([await hasToken(), await storedTokens()]).toEqual([true, []]);
	// An exclusive lock is granted in the order of requests, so this one resolves after those that
	// already hold it or wait for it.
	await panel("navigator.locks.request('settings-backup', () => 0)"); // the other window's turn is over too
	accounts.mood = "silent";
	await panel("localStorage.setItem('customPrompt.cleanup', 'Mine')");
	// The words go to `keepUnsavedNote` and not to `updateNote`. The last check finds them in the
	// store after the sign-out.
	const noteId = await panel<number>(
		`appBridge.saveNote("Open", "").then(({ note }) => {
			const typed = { content: { now: "not stored yet", over: ["0 0"] } };
			appBridge.keepUnsavedNote(note.id, typed);
			return note.id;
		})`,
	);
	await openSettings("Account");
	await sees("No system keyring is available");
	await click("Sign Out");
	await sees("Sign in to Corvalen");
	expect([await hasToken(), await app.main(({ made }) => made.accountSession.get())]).toEqual([false, null]);
	expect(await panel("[localStorage.theme, localStorage['customPrompt.cleanup']]")).toEqual([null, "Mine"]);
	const content = () => app.main(({ made }, id) => made.databaseManager.getNote(id)?.content, noteId);
	await until(async () => (await content()) === "not stored yet");
});
