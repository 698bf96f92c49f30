import { i18n } from "#renderer/app/i18n.ts";
import { buildModelErrorMessage } from "#renderer/reasoning/modelErrorToast.tsx";
import type { ModelErrorInput } from "#utils/reasoning/modelErrorGuidance.ts";
import type { AgentLoopResult } from "./agentLoop.ts";

/** Shorter answers are greetings and questions back. */
const MAX_CONVERSATIONAL_CHARS = 80;

/** A failure as an answer. */
export function errorAnswer(error: ModelErrorInput): string {
	const reason =
		error.code === "AUTH_EXPIRED"
			? i18n.t("chat.harness.errors.authExpired")
			: buildModelErrorMessage(error) || error.message || i18n.t("chat.harness.errors.generic");
	return `${i18n.t("agentMode.chat.errorPrefix")}: ${reason}`;
}

/**
 * What the user reads in the end: what the model has said, and why there is no more. Many say nothing once they have saved
 * a note; whoever was told to ask again would get a second one.
 */
export function answerOf({ text, stopReason, error, ending }: AgentLoopResult, hasActed: boolean): string {
	const parts = [text];
	if (ending === "length" && text) parts.push(i18n.t("chat.harness.cut"));
	if (ending === "content-filter") parts.push(i18n.t("chat.harness.filtered"));
	if (stopReason === "context_exhausted") parts.push(i18n.t("chat.harness.contextExhausted"));
	if (stopReason === "error") parts.push(errorAnswer(error ?? {}));
	const answer = parts.filter((part) => part.trim()).join("\n\n");
	if (answer) return answer;
	if (stopReason === "cancelled") return i18n.t("chat.harness.stopped");
	return i18n.t(hasActed ? "chat.harness.tools.done" : "chat.harness.noAnswer");
}

/** Whether something shows that an answer comes from the notes. */
export function groundingOf(
	text: string,
	citations: readonly number[],
	callSourceCount: number,
): "grounded" | "conversational" | "unverified" {
	if (citations.length > 0 || callSourceCount > 0) return "grounded";
	return text.trim().length <= MAX_CONVERSATIONAL_CHARS ? "conversational" : "unverified";
}
