import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ModelWizardOptions } from "#types/modelWizard.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Opens the model setup alone: the chat may stand beside another program. */
export const chooseModel = (role: ModelWizardOptions["role"]): void =>
	inBackground(logger, "Opening the model setup", bridge.showModelWizard({ source: "engine", role }));
