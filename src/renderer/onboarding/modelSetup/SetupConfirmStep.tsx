import { MessageSquareText, Mic } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { selectResolvedLLMConfig } from "#renderer/settings/roles.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Card } from "#renderer/ui/Card.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";
import type { StepFooter } from "./stepFooter.ts";

const NONE = "—";

function selectSpeechModel(settings: SettingsValues): string {
	if (!settings.useLocalWhisper) {
		return settings.cloudTranscriptionModel || settings.cloudTranscriptionProvider || NONE;
	}
	return settings.localTranscriptionProvider === "nvidia"
		? settings.parakeetModel || "Parakeet"
		: settings.whisperModel || "Whisper";
}

/** What is in force now. */
export function SetupConfirmStep(footer: StepFooter) {
	const { t } = useTranslation();
	const speechModel = useSettingsStore(selectSpeechModel);
	const { model, provider } = useSettingsStore(
		useShallow((settings) => selectResolvedLLMConfig(settings, "textAgent")),
	);
	const isAssigned = useSettingsStore(isTextAgentAssigned);
	return (
		<WizardFrame
			title={t("modelWizard.confirm.title")}
			description={t("modelWizard.confirm.description")}
			{...footer}
		>
			<Card title={t("studio.engine.stt")} before={<Icon of={Mic} />}>
				<p className="break-words">{speechModel}</p>
			</Card>
			<Card title={t("studio.engine.llm")} before={<Icon of={MessageSquareText} />}>
				<p className="break-words">{model || (isAssigned ? NONE : t("studio.engine.notConfigured"))}</p>
				<p className="text-sm text-muted">{provider || NONE}</p>
			</Card>
		</WizardFrame>
	);
}
