import { ExternalLink } from "lucide-react";
import { useId } from "react";
import { useTranslation } from "react-i18next";
import { findProvider } from "#config/providers.ts";
import { createExternalLinkHandler } from "#renderer/app/externalLinks.ts";
import { ModelCardList } from "#renderer/catalogue/pickers/ModelCardList.tsx";
import { setterName } from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { ApiKeyInput } from "#renderer/ui/ApiKeyInput.tsx";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { Field, Input } from "#renderer/ui/Field.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { modelOf, providerKeySetting } from "#utils/onboarding/engineForm.ts";
import type { EngineFormProps } from "./EngineConfigureStep.tsx";
import { modelsOf, ProviderChips, providerDisplayName } from "./ProviderChips.tsx";

export function ProviderForm({ role, draft, onChange, ...footer }: EngineFormProps) {
	const { t } = useTranslation();
	const { provider } = draft;
	return (
		<WizardFrame
			title={
				provider
					? t("modelWizard.cloud.title", { provider: providerDisplayName(provider) })
					: t(`modelWizard.provider.${role}Title`)
			}
			description={t("modelWizard.cloud.description")}
			{...footer}
		>
			<ProviderChips role={role} draft={draft} onChange={onChange} />
			{provider && <ProviderFields key={provider} role={role} draft={draft} onChange={onChange} />}
		</WizardFrame>
	);
}

function ProviderFields({ role, draft, onChange }: Pick<EngineFormProps, "role" | "draft" | "onChange">) {
	const { t } = useTranslation();
	const id = useId();
	const { provider } = draft;
	const pages = findProvider(provider)?.pages;
	const keySetting = providerKeySetting(provider);
	const key = useSettingsStore((settings) => (keySetting ? settings[keySetting] : ""));
	const setKey = useSettingsStore((settings) => keySetting && settings[setterName(keySetting)]);
	const models = modelsOf(role, provider).map(({ id: value, name, description, descriptionKey }) => ({
		value,
		label: name,
		description: descriptionKey
			? t(descriptionKey as "common.unknown", { defaultValue: description })
			: description,
	}));
	const choose = (model: string) =>
		onChange((latest) => ({ ...latest, models: { ...latest.models, [provider]: model } }));
	return (
		<>
			{pages && (
				<button
					type="button"
					className="btn h-auto justify-start py-2 text-start"
					onClick={createExternalLinkHandler(pages.docs)}
				>
					<Icon of={ExternalLink} />
					<span className="grid min-w-0">
						{t("modelWizard.cloud.openDocs")}
						<span className="truncate text-xs font-normal text-muted">{pages.docs}</span>
					</span>
				</button>
			)}
			{setKey && (
				<div className="grid gap-1.5">
					<div className="flex justify-between">
						<b className="font-semibold">{t("common.apiKey")}</b>
						{pages && (
							<LinkButton onClick={createExternalLinkHandler(pages.keys)}>
								{t("transcription.getKey")}
							</LinkButton>
						)}
					</div>
					<ApiKeyInput apiKey={key} setApiKey={setKey} label="" ariaLabel={t("common.apiKey")} />
				</div>
			)}
			{models.length > 0 ? (
				<div className="grid gap-1.5" role="group" aria-labelledby={id}>
					<b id={id} className="font-semibold">
						{t("common.model")}
					</b>
					<ModelCardList
						role={role}
						models={models}
						selectedModel={modelOf(draft)}
						onModelSelect={choose}
						searchable
					/>
				</div>
			) : (
				<Field label={t("common.model")}>
					{(control) => (
						<Input
							{...control}
							value={modelOf(draft)}
							placeholder={t("modelWizard.cloud.modelPlaceholder")}
							onChange={({ target }) => choose(target.value)}
						/>
					)}
				</Field>
			)}
		</>
	);
}
