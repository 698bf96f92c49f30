/*
 * Makes an `AskCloud` from a bridge and the details of a recognition. Each text goes to
 * `cloudReason` within `withSessionRefresh`, and a refused answer becomes an error.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { withSessionRefresh } from "#renderer/account/withSessionRefresh.ts";
import { getChosenAgentName } from "#renderer/dictation/agentName.ts";
import { accountOptions } from "#renderer/reasoning/bridgeStrategies.ts";
import type { CloudReasonOptions } from "#types/reasoning.ts";
import type { AskCloud } from "./cleanupStep.ts";

/** Has the maker's cloud tidy up words. `about`: how they were heard. */
export const cloudCleanup =
	(bridge: Pick<AppBridge, "cloudReason">, about: CloudReasonOptions): AskCloud =>
	(text) =>
		withSessionRefresh(async () => {
			// Built inside the callback, so each run reads the account options and the agent's
			// name afresh.
			const options = { ...accountOptions(), ...about, agentName: getChosenAgentName() };
			const answer = await bridge.cloudReason(text, options);
			if (answer.success) return answer.text;
			throw Object.assign(new Error(answer.error), { code: answer.code });
		});
