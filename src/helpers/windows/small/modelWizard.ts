import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { Pages } from "#helpers/windows/pages.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { ModelWizardOptions, ModelWizardResult } from "#types/modelWizard.ts";
import { centreOver, shrinkInto } from "#utils/windows/placement.ts";
import { KeptWindow } from "./keptWindow.ts";

export type ModelWizard = ReturnType<typeof modelWizard>;

/** The window in which the user sets up speech and language models. */
export const modelWizard = (ctx: WindowsContext, pages: Pages) => {
	const { shell, config, manager } = ctx;
	const wizard = new KeptWindow(ctx, pages, "modelWizardWindow");
	let query: Record<string, string> = {};
	const create = () => {
		const window = shell.windows.create(config.MODEL_WIZARD_WINDOW_CONFIG);
		window.setTitle(i18nMain.t("modelWizard.title"));
		// Its page installs models one after another, also out of sight.
		window.on("close", (event) => {
			if (!manager.isDownloading() || manager.isQuitting || window.page.isCrashed) return;
			event.preventDefault();
			wizard.hide();
		});
		return window;
	};
	return {
		/** A page that is there already isn't loaded again: it hears what it is opened for. */
		async showModelWizardWindow({ role, source }: Partial<ModelWizardOptions> = {}): Promise<void> {
			const options: ModelWizardOptions = { role: role || "both", source: source || "engine" };
			if (!wizard.live) query = { "model-wizard": "true", ...options };
			const window = await wizard.ensure(query, create);
			if (!window) return;
			const below = manager.controlPanelWindow?.bounds ?? window.bounds;
			const { workArea } = shell.screen.matching(below);
			const { minWidth: width, minHeight: height } = config.MODEL_WIZARD_WINDOW_CONFIG;
			window.setMinimumSize(shrinkInto(workArea, { width, height }));
			window.setBounds(centreOver(below, shrinkInto(workArea, window.bounds), workArea));
			if (window.isMinimized) window.restore();
			window.show();
			window.focus();
			sendEvent(window.page, "model-wizard-opened", options);
		},
		hideModelWizardWindow: (): void => wizard.hide(),
		isModelWizardVisible: (): boolean => wizard.live?.isVisible ?? false,
		notifyModelWizardResult(result: ModelWizardResult): void {
			sendEvent(manager.controlPanelWindow?.page, "model-wizard-result", result);
			sendEvent(manager.mainWindow?.page, "model-wizard-result", result);
		},
	};
};
