import { ChevronRight } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import TranscriptionModelPicker from "#renderer/catalogue/pickers/TranscriptionModelPicker.tsx";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { LocalTranscriptionProvider } from "#types/inference.ts";
import { whoHears } from "#utils/speech/whoHears.ts";

/** The same choice as in the settings, at hand. The account's cloud has nothing to choose. */
export function EngineSettings() {
	const { t } = useTranslation();
	const [isOpen, setIsOpen] = useState(false);
	const hasChoice = useSettingsStore((settings) => whoHears(settings).route !== "account");
	if (!hasChoice) return null;
	return (
		<>
			<Button
				size="sm"
				look="quiet"
				className="-ms-2 mt-3"
				aria-expanded={isOpen}
				onClick={() => setIsOpen(!isOpen)}
			>
				<Icon of={ChevronRight} size="sm" className={classes("transition-[rotate]", isOpen && "rotate-90")} />
				{t("notes.upload.transcriptionSettings")}
			</Button>
			{isOpen && <EnginePicker />}
		</>
	);
}

function EnginePicker() {
	const settings = useSettingsStore(
		useShallow((now) => ({
			isLocal: whoHears(now).provider === "local",
			provider: now.cloudTranscriptionProvider,
			model: now.cloudTranscriptionModel,
			address: now.cloudTranscriptionBaseUrl,
			engine: now.localTranscriptionProvider,
			localModel: now.localTranscriptionProvider === "nvidia" ? now.parakeetModel : now.whisperModel,
		})),
	);
	// The picker tells of one thing after the other, and each choice names them all.
	const chooseOwn = (change: { cloudProvider?: string; cloudModel?: string; cloudBaseUrl?: string }) => {
		const now = getSettings();
		assignSpeech({
			route: "ownProvider",
			cloudProvider: now.cloudTranscriptionProvider,
			cloudModel: now.cloudTranscriptionModel,
			cloudBaseUrl: now.cloudTranscriptionBaseUrl,
			...change,
		});
	};
	const chooseLocal = (change: { localProvider?: LocalTranscriptionProvider; localModel?: string }) => {
		const { localTranscriptionProvider, whisperModel, parakeetModel } = getSettings();
		const { localProvider = localTranscriptionProvider } = change;
		const localModel = localProvider === "nvidia" ? parakeetModel : whisperModel;
		assignSpeech({ route: "onDevice", localModel, ...change, localProvider });
	};
	return (
		<TranscriptionModelPicker
			className="mt-2"
			modelsOnly
			useLocalWhisper={settings.isLocal}
			selectedCloudProvider={settings.provider}
			onCloudProviderSelect={(cloudProvider) => chooseOwn({ cloudProvider })}
			selectedCloudModel={settings.model}
			onCloudModelSelect={(cloudModel) => chooseOwn({ cloudModel })}
			cloudTranscriptionBaseUrl={settings.address}
			setCloudTranscriptionBaseUrl={(cloudBaseUrl) => chooseOwn({ cloudBaseUrl })}
			selectedLocalProvider={settings.engine}
			onLocalProviderSelect={(localProvider) => chooseLocal({ localProvider })}
			selectedLocalModel={settings.localModel}
			onLocalModelSelect={(localModel) => chooseLocal({ localModel })}
		/>
	);
}
