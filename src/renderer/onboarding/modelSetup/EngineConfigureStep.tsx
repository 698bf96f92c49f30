import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import type { EngineDraft } from "#utils/onboarding/engineForm.ts";
import { LocalLanguageForm } from "./LocalLanguageForm.tsx";
import { LocalSpeechForm } from "./LocalSpeechForm.tsx";
import { ProviderForm } from "./ProviderForm.tsx";
import type { StepFooter } from "./stepFooter.ts";

/** A download may answer long after the draft has changed in other places. */
export type DraftUpdate = (draft: EngineDraft) => EngineDraft;

export interface EngineFormProps extends StepFooter {
	role: EngineRole;
	draft: EngineDraft;
	onChange: (update: DraftUpdate) => void;
}
/** What the chosen route asks of an engine. */
export function EngineConfigureStep(props: EngineFormProps) {
	const { role, draft } = props;
	if (draft.route !== "onDevice") return <ProviderForm {...props} />;
	return role === "speech" ? <LocalSpeechForm {...props} /> : <LocalLanguageForm {...props} />;
}
