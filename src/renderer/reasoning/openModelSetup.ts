import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ModelWizardOptions } from "#types/modelWizard.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Where a model can be chosen, fetched or given its key. "gate" asks for both also when only a file is missing. */
export function openModelSetup(
	role: ModelWizardOptions["role"] = "both",
	source: ModelWizardOptions["source"] = "engine",
): void {
	inBackground(logger, "Opening the control panel", bridge.openControlPanel());
	inBackground(logger, "Opening the model setup", bridge.showModelWizard({ role, source }));
}
