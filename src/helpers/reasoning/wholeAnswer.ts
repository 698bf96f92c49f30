import type { ReasoningConfig } from "#types/reasoning.ts";
import type { ModelAnswer } from "#utils/reasoning/providerWire.ts";

/** A tidied text that was cut at the model's limit would lose the end of what was said, so the words stay as they are. */
export const wholeAnswer = (
	{ text, isCut }: ModelAnswer,
	input: string,
	{ echoInputOnEmpty }: Pick<ReasoningConfig, "echoInputOnEmpty">,
): string => (isCut && echoInputOnEmpty === true ? input : text);
