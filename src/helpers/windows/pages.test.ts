/*
 * Checks where `pages` lets a page or a link go and what it tells the user when something can't be
 * opened. Files and a symbolic link are really created, because the check of `file:` addresses
 * resolves real paths on disk. That folder is made once and shared by the tests, while each call
 * of `openPages` brings a new fake shell and new `pages`, so that a dialog shown in one test
 * doesn't silence the next.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test, vi } from "vitest";
import { PAGE_ORIGIN } from "#shell/browser/pageFiles.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { pages } from "./pages.ts";

const folder = mkdtempSync(join(tmpdir(), "pages-"));
const appPath = join(folder, "corvalen");
// The second name begins with the first, so comparing paths without a separator at the end would
// let it pass. Both files must exist: a missing one is refused anyway and would prove nothing.
for (const name of ["corvalen", "corvalen-x"]) {
	mkdirSync(join(folder, name));
	writeFileSync(join(folder, name, "help.html"), "");
}
symlinkSync(join(folder, "corvalen-x", "help.html"), join(appPath, "link.html"));

function openPages() {
	const shell = fakeShell();
	const warn = vi.fn<(message: string, meta?: unknown, scope?: string) => void>();
	// Nothing is ever written here, which is what makes loading a window fail.
	const path = join(appPath, "dist", "page", "index.html");
	const content = pages({
		shell: { ...shell, app: Object.assign(shell.app, { appPath }) },
		devServer: { getAppFilePath: () => ({ path, query: {} }), waitForDevServer: async () => false },
		log: { debug() {}, info() {}, warn, error() {} },
	});
	return { shell, content, warn, path };
}
const fileUrl = (...parts: string[]) => pathToFileURL(join(folder, ...parts)).href;

// `%2e%2e` counts as `..` when the address is parsed, so that case ends in `corvalen-x/help.html`.
test.each([
	["another address of its own page", `${PAGE_ORIGIN}/?panel=true`, true],
	["a relative link", `${PAGE_ORIGIN}/help?panel=true`, false],
	["the developer tools", "devtools://devtools/bundled/inspector.html", true],
	["a file of the application", fileUrl("corvalen", "help.html"), true],
	["a folder of a similar name", fileUrl("corvalen-x", "help.html"), false],
	["a way out of the folder", `${fileUrl("corvalen")}/%2e%2e/corvalen-x/help.html`, false],
	["a link out of the folder", fileUrl("corvalen", "link.html"), false],
	["a web address", `${PAGE_ORIGIN}.example.com/`, false],
	["no address", "help", false],
])("a page may go to %s: %s", (_case, url, isAllowed) => {
	expect(openPages().content._isAllowedAppNavigation(url)).toBe(isAllowed);
});

test("links open in the system's browser; others are refused with a message", async () => {
	const { shell, content, warn } = openPages();
	content.openExternalUrl("mailto:ada@example.com");
	content.openExternalUrl(`${PAGE_ORIGIN}/help`);
	content.openExternalUrl("file:///etc/passwd", false);
	content.openExternalUrl("file:///etc/passwd");
	// The dialog opens only after the refused promise has settled, whereas the warnings are logged
	// during the calls themselves and so keep their order.
	await vi.waitFor(() => expect(shell.dialogs.shown).toHaveLength(1));
	expect(shell.system.opened).toEqual(["mailto:ada@example.com"]);
	expect(shell.dialogs.shown[0]).toMatchObject({
		title: "Unable to Open Link",
		message: expect.stringContaining("External URL protocol not allowed"),
	});
	expect(warn.mock.calls.map(([message]) => message)).toEqual([
		"A link leads nowhere",
		"Blocked external URL",
		"Blocked external URL",
	]);
});

test("a missing page is named, and a failed load is shown once", async () => {
	const { shell, content, path } = openPages();
	const window = shell.windows.create({ width: 100, height: 100 });
	await expect(content.loadWindowContent(window)).rejects.toThrow(`HTML file not found: ${path}`);
	// An aborted load must not use up the one dialog: -3 is skipped, the first -6 is shown, and
	// the second is dropped although it names another window.
	content.showLoadFailureDialog("Control panel", -3, "ERR_ABORTED", "app:/");
	content.showLoadFailureDialog("Control panel", -6, "ERR_FILE_NOT_FOUND", "app:/");
	content.showLoadFailureDialog("Dictation panel", -6, "ERR_FILE_NOT_FOUND");
	expect(shell.dialogs.shown.map(({ detail }) => detail)).toEqual([
		[
			"Window: Control panel",
			"Error -6: ERR_FILE_NOT_FOUND",
			"URL: app:/",
			"Try reinstalling the app or launching with --log-level=debug.",
		].join("\n"),
	]);
});
