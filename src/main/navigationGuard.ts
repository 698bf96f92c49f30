import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { ShellApp } from "#types/shell.ts";

/** The only place that decides where pages go: they stay in the application, everything else opens in the user's browser. */
export function guardNavigation(app: Pick<ShellApp, "on">, windowManager: WindowManager): void {
	app.on("page-created", (page) =>
		page.guard({
			navigate: (url) => {
				if (windowManager._isAllowedAppNavigation(url)) return "allow";
				windowManager.openExternalUrl(url);
				return "cancel";
			},
			newWindow: (url) => {
				windowManager.openExternalUrl(url);
				return "deny";
			},
		}),
	);
}
