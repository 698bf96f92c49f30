import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getChosenAgentName } from "#renderer/dictation/agentName.ts";
import { accountOptions } from "#renderer/reasoning/bridgeStrategies.ts";
import type { CloudReasonOptions } from "#types/reasoning.ts";
import { settle } from "#utils/lib/settle.ts";
import type { AskCloud } from "./cleanupStep.ts";

/** Has the maker's cloud tidy up words. They are there already: no failure may cost them. `about`: how they were heard. */
export const cloudCleanup =
	(bridge: Pick<AppBridge, "cloudReason">, about: CloudReasonOptions): AskCloud =>
	async (text) => {
		const options = { ...accountOptions(), ...about, agentName: getChosenAgentName() };
		const answer = await settle(bridge.cloudReason(text, options));
		if (answer.success) return answer.text || text;
		const { error, code } = answer;
		logger.warn("Cloud cleanup failed; keeping the raw transcript", { error, code }, "transcription");
		return text;
	};
