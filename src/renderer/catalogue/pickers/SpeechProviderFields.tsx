/*
 * Holds the fields below the speech provider tabs, in two forms. `SpeechProviderFields` serves
 * providers of the catalogue with a key and a list of models; `CustomSpeechFields` serves a server
 * typed in by address, with a free model name. When the address field loses focus, the custom form
 * compares it with the known providers and may hand the choice over to one of them through
 * `choose`. With `modelsOnly`, both show nothing but the models.
 */
import { useTranslation } from "react-i18next";
import type { TranscriptionProviderData } from "#models/builtInCatalogue.ts";
import { ApiKeyInput } from "#renderer/catalogue/pickers/ApiKeyInput.tsx";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { listCatalogModels } from "#utils/catalogue/catalogOptions.ts";
import { USUAL_SPEECH_MODEL } from "#utils/catalogue/repairSpeechChoice.ts";
import { normalizeBaseUrl } from "#utils/reasoning/baseUrl.ts";
import { ProviderKeyField } from "./ProviderKeyField.tsx";
import { ProviderModels } from "./ProviderModels.tsx";
import type { TranscriptionModelPickerProps } from "./TranscriptionModelPicker.tsx";

type FieldsProps = TranscriptionModelPickerProps & { providers: readonly TranscriptionProviderData[] };

/** The key and the models of a provider that the catalogue knows. */
export function SpeechProviderFields(props: FieldsProps) {
	const { selectedCloudProvider: provider, modelsOnly } = props;
	return (
		<>
			{!modelsOnly && <ProviderKeyField provider={provider} />}
			<ProviderModels
				role="stt"
				provider={provider}
				models={listCatalogModels(props.providers, provider)}
				selectedModel={props.selectedCloudModel}
				onModelSelect={props.onCloudModelSelect}
				hasLabel={!modelsOnly}
			/>
		</>
	);
}

const ADDRESS_EXAMPLE = "https://api.example.com/v1";

interface CustomProps extends FieldsProps {
	/**
	 * A part that is absent leaves the present choice as it is.
	 */
	choose: (next: { provider?: string; model?: string }) => void;
}
/** A server that the user names. One that turns out to be a known provider's is treated as that provider. */
export function CustomSpeechFields({ choose, providers, ...props }: CustomProps) {
	const { cloudTranscriptionBaseUrl: address = "", setCloudTranscriptionBaseUrl: setAddress } = props;
	const { t } = useTranslation();
	const key = useSettingsStore((settings) => settings.customTranscriptionApiKey);
	const setKey = useSettingsStore((settings) => settings.setCustomTranscriptionApiKey);

	// Runs on blur and not while typing, since a half-typed address would be rewritten under the
	// user's hands.
	const leave = () => {
		if (!setAddress || !address.trim()) return;
		const base = normalizeBaseUrl(address);
		if (base !== address) setAddress(base);
		// Both sides are normalized, so that two spellings of one address which normalize alike
		// count as the same server.
		const known = providers.find(({ baseUrl }) => normalizeBaseUrl(baseUrl) === base);
		if (!known) return;
		// The usual model wins if the provider has it, else its first one. A provider without
		// models gives undefined, and then only the provider changes.
		const model = known.models.find(({ id }) => id === USUAL_SPEECH_MODEL) ?? known.models[0];
		choose({ provider: known.id, model: model?.id });
	};
	// Built once for both returns below: alone with `modelsOnly`, or last in the full form.
	const modelField = (
		<Field label={t("common.model")}>
			{(control) => (
				<Input
					{...control}
					spellCheck={false}
					placeholder={USUAL_SPEECH_MODEL}
					value={props.selectedCloudModel}
					onChange={({ target }) => props.onCloudModelSelect(target.value)}
				/>
			)}
		</Field>
	);
	if (props.modelsOnly) return modelField;
	return (
		<>
			<Field label={t("transcription.endpointUrl")}>
				{(control) => (
					<Input
						{...control}
						type="url"
						spellCheck={false}
						placeholder={ADDRESS_EXAMPLE}
						value={address}
						onChange={({ target }) => setAddress?.(target.value)}
						onBlur={leave}
					/>
				)}
			</Field>
			<ApiKeyInput label={t("transcription.apiKeyOptional")} apiKey={key} setApiKey={setKey} />
			{modelField}
		</>
	);
}
