import { existsSync, realpathSync } from "node:fs";
import { sep } from "node:path";
import { fileURLToPath } from "node:url";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { PAGE_ORIGIN } from "#shell/browser/pageFiles.ts";
import type { ShellWindow } from "#types/shell.ts";
import { assertAllowedExternalUrl } from "#utils/app/externalLinks.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { WindowsContext } from "./windowsContext.ts";

/** A newer request took the place of this one, as when somebody reloads twice. */
const ABORTED = -3;

export type Pages = ReturnType<typeof pages>;

/** What windows show, and where they may go from there. */
export const pages = ({ shell, devServer, log }: Pick<WindowsContext, "shell" | "devServer" | "log">) => {
	let loadErrorShown = false;

	const openExternal = async (url: string): Promise<void> => {
		try {
			assertAllowedExternalUrl(url);
		} catch (error) {
			log.warn("Blocked external URL", { url, error: errorMessage(error) }, "security");
			throw error;
		}
		await shell.system.openExternal(url);
	};

	return {
		/** All windows have the same page; its query picks what it shows. */
		async loadWindowContent(
			window: ShellWindow,
			isControlPanel = false,
			query: Record<string, string> = {},
		): Promise<void> {
			const file = devServer.getAppFilePath(shell.app.appPath, isControlPanel);
			if (!file)
				await devServer.waitForDevServer(); // if it never answers, the page says so
			else if (!existsSync(file.path)) throw new Error(`HTML file not found: ${file.path}`);
			await window.page.loadApp({ ...(isControlPanel && { panel: "true" }), ...query });
		},

		/** Once is enough: where one window can't load, the others can't either. */
		showLoadFailureDialog(
			windowName: string,
			errorCode: number,
			errorDescription: string,
			url?: string,
		): void {
			if (loadErrorShown || errorCode === ABORTED) return;
			loadErrorShown = true;
			const detail = [
				i18nMain.t("dialog.loadFailure.detail.window", { windowName }),
				i18nMain.t("dialog.loadFailure.detail.error", { errorCode, errorDescription }),
				...(url ? [i18nMain.t("dialog.loadFailure.detail.url", { url })] : []),
				i18nMain.t("dialog.loadFailure.detail.hint"),
			].join("\n");
			const title = i18nMain.t("dialog.loadFailure.title");
			const message = i18nMain.t("dialog.loadFailure.message");
			const box = shell.dialogs.message({ type: "error", title, message, detail });
			inBackground(log, "The message of a failed load", box);
		},

		/** In the system's browser or mail program. */
		openExternalUrl(url: string, showError = true): void {
			// A relative link, as in a note: there is nothing behind it.
			if (url.startsWith(`${PAGE_ORIGIN}/`)) return log.warn("A link leads nowhere", { url }, "window");
			const opening = openExternal(url).catch(async (error: unknown) => {
				if (!showError) return;
				const message = i18nMain.t("dialog.openLink.message", { url, error: errorMessage(error) });
				await shell.dialogs.errorBox(i18nMain.t("dialog.openLink.title"), message);
			});
			inBackground(log, "The message of a link", opening);
		},

		/** Whether a page may go there by itself; everything else belongs into the system's browser. */
		_isAllowedAppNavigation(url: string): boolean {
			if (url.startsWith("devtools://")) return true;
			if (!URL.canParse(url)) return false;
			const { origin, pathname, protocol } = new URL(url);
			return (
				(origin === PAGE_ORIGIN && pathname === "/") ||
				(protocol === "file:" && isInFolder(url, shell.app.appPath))
			);
		},
	};
};

/** A window whose page can't load is closed, so that its next use makes a new one. */
export async function loadOrClose(
	{ loadWindowContent }: Pick<Pages, "loadWindowContent">,
	window: ShellWindow,
	query: Record<string, string>,
): Promise<void> {
	try {
		await loadWindowContent(window, false, query);
	} catch (error) {
		if (window.isDestroyed) return; // it was closed while it was loading
		window.destroy();
		throw error;
	}
}

/** Compares real places: text alone would let `..`, links and folders of a similar name pass. */
function isInFolder(fileUrl: string, folder: string): boolean {
	try {
		return realpathSync(fileURLToPath(fileUrl)).startsWith(realpathSync(folder) + sep);
	} catch {
		return false; // no such file
	}
}
