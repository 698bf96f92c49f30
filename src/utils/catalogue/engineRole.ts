import type { ModelRole } from "./grading/qualityTier.ts";

/** What an engine does for the user: it recognises speech, or reads and writes text. */
export type EngineRole = "speech" | "text";
/** The same in links, in the keys of texts and where models are compared. */
export const MODEL_ROLES = { speech: "stt", text: "llm" } as const satisfies Record<EngineRole, ModelRole>;
