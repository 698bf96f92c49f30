/*
 * Answers a window's questions about access to system audio by asking the shared plan, and adds
 * nothing to its replies.
 */
import type { diagnostics } from "#bridge/contract/diagnostics.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { SystemAudioPlan } from "#helpers/meetings/capture/systemAudioPlan.ts";

/**
 * The return type picks just these names from the diagnostics contract.
 */
type Answered = "checkSystemAudioAccess" | "requestSystemAudioAccess";

export const systemAudioHandlers = ({
	systemAudioPlan,
}: {
	systemAudioPlan: SystemAudioPlan;
}): Pick<HandlersOf<typeof diagnostics>, Answered> => ({
	checkSystemAudioAccess: () => systemAudioPlan.getSystemAudioAccess(),
	requestSystemAudioAccess: () => systemAudioPlan.requestSystemAudioAccess(),
});
