import { useTranslation } from "react-i18next";
import { useLocalCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { GpuAcceleration } from "#renderer/catalogue/pickers/GpuAcceleration.tsx";
import { LocalModelPicker, type LocalPickerModel } from "#renderer/catalogue/pickers/LocalModelPicker.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import type { EngineFormProps } from "./EngineConfigureStep.tsx";

const ENGINES = [
	{ value: "whisper", label: "Whisper" },
	{ value: "parakeet", label: "NVIDIA Parakeet" },
] as const;

type SpeechModels = ReturnType<
	typeof modelRegistry.getWhisperModels | typeof modelRegistry.getParakeetModels
>;
const listModels = (models: SpeechModels): LocalPickerModel[] =>
	Object.entries(models).map(([id, { name, size, sizeMb, description, descriptionKey, recommended }]) => ({
		id,
		name,
		size,
		sizeBytes: sizeMb * 1024 * 1024,
		description,
		descriptionKey,
		recommended,
	}));

export function LocalSpeechForm({ draft, onChange, role: _role, ...footer }: EngineFormProps) {
	const { t } = useTranslation();
	useLocalCatalogStore((catalogue) => catalogue.revision); // the registry has new lists then
	const engine = draft.localEngine === "parakeet" ? "parakeet" : "whisper";
	const provider =
		engine === "parakeet"
			? { id: "nvidia", name: "NVIDIA", models: listModels(modelRegistry.getParakeetModels()) }
			: { id: "whisper", name: "Whisper", models: listModels(modelRegistry.getWhisperModels()) };
	return (
		<WizardFrame
			title={t("modelWizard.localStt.title")}
			description={t("modelWizard.localStt.description")}
			{...footer}
		>
			<Segmented
				label={t("studio.engine.stt")}
				size="md"
				className="justify-self-start"
				segments={ENGINES}
				value={engine}
				onChange={(localEngine) => onChange((latest) => ({ ...latest, localEngine }))}
			/>
			{engine === "whisper" && <GpuAcceleration />}
			<LocalModelPicker
				key={engine}
				modelType={engine}
				providers={[provider]}
				selectedProvider={provider.id}
				onProviderSelect={() => {}}
				selectedModel={draft.localModels[engine]}
				onModelSelect={(model) =>
					onChange((latest) => ({
						...latest,
						localModels: { ...latest.localModels, [engine]: model },
					}))
				}
			/>
		</WizardFrame>
	);
}
