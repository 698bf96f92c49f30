import type { Pages } from "#helpers/windows/pages.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { ModelWizardOptions, ModelWizardResult } from "#types/modelWizard.ts";
import { centreOver } from "#utils/windows/placement.ts";
import { KeptWindow } from "./keptWindow.ts";

export type ModelWizard = ReturnType<typeof modelWizard>;

/** The window in which the user sets up speech and language models. */
export const modelWizard = (ctx: WindowsContext, pages: Pages) => {
	const { shell, config, manager } = ctx;
	const wizard = new KeptWindow(ctx, pages, "modelWizardWindow");
	return {
		/** Opened for the same purpose again, the wizard stands where the user left it. */
		async showModelWizardWindow({ role, source }: Partial<ModelWizardOptions> = {}): Promise<void> {
			const options: ModelWizardOptions = { role: role || "both", source: source || "engine" };
			const window = await wizard.ensure({ "model-wizard": "true", ...options }, () =>
				shell.windows.create(config.MODEL_WIZARD_WINDOW_CONFIG),
			);
			if (!window) return;
			const panel = manager.controlPanelWindow?.bounds;
			if (panel) window.setBounds(centreOver(panel, window.bounds, shell.screen.nearest(panel).workArea));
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
