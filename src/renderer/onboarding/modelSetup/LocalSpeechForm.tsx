/*
 * Lets the user pick the engine and the model that turn speech into text on this computer. Both
 * live in the draft, and both change through functions that are applied to the latest draft, so a
 * late answer doesn't undo other choices. Each engine keeps its own model there, so switching back
 * finds the former one.
 */
import { useTranslation } from "react-i18next";
import { localSpeechModels } from "#renderer/catalogue/localSpeechModels.ts";
import { GpuAcceleration } from "#renderer/catalogue/pickers/GpuAcceleration.tsx";
import { LocalModelPicker } from "#renderer/catalogue/pickers/LocalModelPicker.tsx";
import { useHasParakeet } from "#renderer/catalogue/useHasParakeet.ts";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { isInForce } from "./drafts.ts";
import type { EngineFormProps } from "./EngineConfigureStep.tsx";

const ENGINES = [
	{ value: "whisper", label: "Whisper" },
	{ value: "parakeet", label: "NVIDIA Parakeet" },
] as const;

export function LocalSpeechForm({ draft, onChange, role, ...footer }: EngineFormProps) {
	const { t } = useTranslation();
	// Anything but "parakeet" is shown as Whisper.
	const engine = draft.localEngine === "parakeet" ? "parakeet" : "whisper";
	// The picker gets this one provider, so it has no provider to switch to and its
	// `onProviderSelect` does nothing.
	const provider = localSpeechModels[engine];
	// The hook stands first because `||` would skip it otherwise, and hooks must run on every
	// render. A draft already on Parakeet keeps the switch, else there would be no way back to
	// Whisper.
	const hasChoice = useHasParakeet() || engine === "parakeet";
	return (
		<WizardFrame
			title={t("modelWizard.localStt.title")}
			description={t(hasChoice ? "modelWizard.localStt.description" : "modelWizard.pickSpeechModel")}
			{...footer}
		>
			{hasChoice && (
				<Segmented
					label={t("studio.engine.stt")}
					size="md"
					className="justify-self-start"
					segments={ENGINES}
					value={engine}
					onChange={(localEngine) => onChange((latest) => ({ ...latest, localEngine }))}
				/>
			)}
			{engine === "whisper" && <GpuAcceleration />}
			<LocalModelPicker
				key={engine}
				modelType={engine}
				providers={[provider]}
				selectedProvider={provider.id}
				onProviderSelect={() => {}}
				selectedModel={draft.localModels[engine]}
				isInForce={isInForce(role, draft)}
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
