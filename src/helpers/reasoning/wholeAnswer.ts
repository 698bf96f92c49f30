import type { ReasoningConfig } from "#types/reasoning.ts";
import { type ModelAnswer, markEnd } from "#utils/reasoning/providerWire.ts";

/** A tidied text that was cut at the model's limit would lose the end of what was said, so the words stay as they are. */
export const wholeAnswer = (
	answer: ModelAnswer,
	input: string,
	{ echoInputOnEmpty }: Pick<ReasoningConfig, "echoInputOnEmpty">,
): string => (answer.isCut && echoInputOnEmpty === true ? input : markEnd(answer));
