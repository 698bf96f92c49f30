import type { ReasoningConfig } from "#types/reasoning.ts";

/** Who dictates waits for tidied words, and who asks for an answer; nobody sits and waits for a summary. */
export type Purpose = "cleanup" | "answer" | "summary";

/** Requests tell it by what shall come in place of an empty reply. */
export const purposeOf = ({ echoInputOnEmpty }: Pick<ReasoningConfig, "echoInputOnEmpty">): Purpose =>
	echoInputOnEmpty === undefined ? "answer" : echoInputOnEmpty ? "cleanup" : "summary";
