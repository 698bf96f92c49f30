/*
 * Closes the set-up with a look at the engines in use, one card for speech and one for the
 * language model. It reads the settings store and the readiness hooks, not the drafts, so it shows
 * what was really written. If a model is missing for either engine, the heading no longer
 * confirms.
 */
import { MessageSquareText, Mic } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { placeOf } from "#renderer/catalogue/placeOf.ts";
import { useLanguageReadiness, useSpeechReadiness } from "#renderer/catalogue/useSpeechReadiness.ts";
import { WaitingLine } from "#renderer/catalogue/WaitingLine.tsx";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Card } from "#renderer/ui/Card.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import type { StepFooter } from "./stepFooter.ts";

const NONE = "—";

/** What is in force now. */
export function SetupConfirmStep(footer: StepFooter) {
	const { t } = useTranslation();
	// useShallow compares the fields of the result, so a selector that builds a new object each
	// time causes no render while the fields are equal.
	const speech = useSettingsStore(useShallow(whoHears));
	const reader = useSettingsStore(useShallow(selectTextReader));
	const isAssigned = useSettingsStore(isTextAgentAssigned);
	const speechWaiting = useSpeechReadiness();
	const languageWaiting = useLanguageReadiness();
	// Without anything to wait for, the optional chaining gives undefined, which counts as not
	// lacking.
	const isLacking = speechWaiting?.isModelMissing || languageWaiting?.isModelMissing;
	// The language card knows three cases: a model is named; an engine is assigned without a model
	// name, shown as a dash; or none is assigned, shown as "not configured" with a dash for its
	// place.
	return (
		<WizardFrame
			title={t(isLacking ? "studio.engine.activeModels" : "modelWizard.confirm.title")}
			description={t("modelWizard.confirm.description")}
			{...footer}
		>
			<Card title={t("studio.engine.stt")} before={<Icon of={Mic} />}>
				<p className="break-words">{speech.model || NONE}</p>
				<p className="text-sm text-muted">{placeOf(speech, t)}</p>
				<WaitingLine waiting={speechWaiting} />
			</Card>
			<Card title={t("studio.engine.llm")} before={<Icon of={MessageSquareText} />}>
				<p className="break-words">
					{reader.model || (isAssigned ? NONE : t("studio.engine.notConfigured"))}
				</p>
				<p className="text-sm text-muted">{isAssigned ? placeOf(reader, t) : NONE}</p>
				<WaitingLine waiting={languageWaiting} />
			</Card>
		</WizardFrame>
	);
}
