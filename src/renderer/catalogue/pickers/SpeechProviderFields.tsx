import { useId } from "react";
import { useTranslation } from "react-i18next";
import { findProvider } from "#config/providers.ts";
import type { TranscriptionProviderData } from "#models/builtInCatalogue.ts";
import { createExternalLinkHandler } from "#renderer/app/externalLinks.ts";
import { setterName } from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { ApiKeyInput } from "#renderer/ui/ApiKeyInput.tsx";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { USUAL_SPEECH_MODEL } from "#utils/catalogue/repairSpeechChoice.ts";
import { providerKeySetting } from "#utils/onboarding/engineForm.ts";
import { normalizeBaseUrl } from "#utils/reasoning/baseUrl.ts";
import { ModelCardList } from "./ModelCardList.tsx";
import { getProviderIcon, isMonochromeProvider } from "./providerIcons.ts";
import type { TranscriptionModelPickerProps } from "./TranscriptionModelPicker.tsx";

type FieldsProps = TranscriptionModelPickerProps & { providers: readonly TranscriptionProviderData[] };

/** The key and the models of a provider that the catalogue knows. */
export function SpeechProviderFields(props: FieldsProps) {
	const { selectedCloudProvider: provider, modelsOnly } = props;
	const { t } = useTranslation();
	const id = useId();
	const keySetting = providerKeySetting(provider);
	const key = useSettingsStore((settings) => (keySetting ? settings[keySetting] : ""));
	const setKey = useSettingsStore((settings) => keySetting && settings[setterName(keySetting)]);
	const keysPage = findProvider(provider)?.pages?.keys;
	const models = props.providers.find((one) => one.id === provider)?.models ?? [];
	return (
		<>
			{!modelsOnly && setKey && (
				<div className="grid gap-1.5">
					<div className="flex justify-between gap-2">
						<b className="font-semibold">{t("common.apiKey")}</b>
						{keysPage && (
							<LinkButton onClick={createExternalLinkHandler(keysPage)}>
								{t("transcription.getKey")}
							</LinkButton>
						)}
					</div>
					<ApiKeyInput
						key={provider}
						apiKey={key}
						setApiKey={setKey}
						label=""
						ariaLabel={t("common.apiKey")}
					/>
				</div>
			)}
			<div className="grid gap-1.5" role="group" aria-labelledby={modelsOnly ? undefined : id}>
				{!modelsOnly && (
					<b id={id} className="font-semibold">
						{t("common.model")}
					</b>
				)}
				<ModelCardList
					role="stt"
					models={models.map(({ id: value, name, description, descriptionKey }) => ({
						value,
						label: name,
						description: descriptionKey
							? t(descriptionKey as "common.unknown", { defaultValue: description })
							: description,
						icon: getProviderIcon(provider),
						invertInDark: isMonochromeProvider(provider),
					}))}
					selectedModel={props.selectedCloudModel}
					onModelSelect={props.onCloudModelSelect}
					searchable
				/>
			</div>
		</>
	);
}

const ADDRESS_EXAMPLE = "https://api.example.com/v1";

interface CustomProps extends FieldsProps {
	choose: (next: { provider?: string; model?: string }) => void;
}
/** A server that the user names. One that turns out to be a known provider's is treated as that provider. */
export function CustomSpeechFields({ choose, providers, ...props }: CustomProps) {
	const { cloudTranscriptionBaseUrl: address = "", setCloudTranscriptionBaseUrl: setAddress } = props;
	const { t } = useTranslation();
	const key = useSettingsStore((settings) => settings.customTranscriptionApiKey);
	const setKey = useSettingsStore((settings) => settings.setCustomTranscriptionApiKey);

	const leave = () => {
		if (!setAddress || !address.trim()) return;
		const base = normalizeBaseUrl(address);
		if (base !== address) setAddress(base);
		const known = providers.find(({ baseUrl }) => normalizeBaseUrl(baseUrl) === base);
		if (!known) return;
		const model = known.models.find(({ id }) => id === USUAL_SPEECH_MODEL) ?? known.models[0];
		choose({ provider: known.id, model: model?.id });
	};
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
