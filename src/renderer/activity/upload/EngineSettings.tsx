/*
 * Unfolds the transcription model picker below the upload and writes what is chosen there to the
 * shared settings. Values are read through selectors on the settings store and written through
 * assignSpeech, so this component keeps no copy of them; its own state is just whether it is open.
 * The handlers read the settings anew when they are called.
 */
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
import { byService, engineOf, whoHears, whoHearsElsewhere, whoHearsHere } from "#utils/speech/whoHears.ts";

/** The same choice as in the settings, at hand. The account's cloud has nothing to choose. */
export function EngineSettings() {
	const { t } = useTranslation();
	const [isOpen, setIsOpen] = useState(false);
	// The selector gives a boolean, so this renders again when the answer flips and not at each
	// change of the settings.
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
	const isLocal = useSettingsStore((now) => whoHears(now).provider === "local");
	// Compared field by field, so an equal result in a new object causes no render.
	const here = useSettingsStore(useShallow(whoHearsHere));
	const service = useSettingsStore(useShallow(whoHearsElsewhere));
	// The picker tells of one thing after the other, and each choice names them all.
	const chooseService = (change: { provider?: string; model?: string; address?: string }) => {
		// The change is laid over the present choice: { model: "x" } keeps provider and address
		// and replaces the model. The settings are read from the store because service is as old
		// as the last render and could bring back a value that a call just before has replaced.
		const { provider, model, address } = { ...whoHearsElsewhere(getSettings()), ...change };
		assignSpeech(byService(provider, model, address));
	};
	// A new local provider is laid over the settings before whoHearsHere reads them, so the whole
	// choice is worked out for that provider. A new local model replaces just the model in the
	// present choice.
	return (
		<TranscriptionModelPicker
			className="mt-2"
			modelsOnly
			useLocalWhisper={isLocal}
			selectedCloudProvider={service.provider}
			onCloudProviderSelect={(provider) => chooseService({ provider })}
			selectedCloudModel={service.model}
			onCloudModelSelect={(model) => chooseService({ model })}
			cloudTranscriptionBaseUrl={service.address}
			setCloudTranscriptionBaseUrl={(address) => chooseService({ address })}
			selectedLocalProvider={engineOf(here)}
			onLocalProviderSelect={(localTranscriptionProvider) =>
				assignSpeech(whoHearsHere({ ...getSettings(), localTranscriptionProvider }))
			}
			selectedLocalModel={here.model}
			onLocalModelSelect={(model) => assignSpeech({ ...whoHearsHere(getSettings()), model })}
		/>
	);
}
