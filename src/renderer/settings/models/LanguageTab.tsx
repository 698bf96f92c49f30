/*
 * Shows the language model in force and lets the user change it, with the advanced options below.
 * The choice comes from the settings store and the lists of models from the registry. Picking a
 * provider or a model ends in `assign`, which hands the whole choice to `assignTextAgent`; the
 * changed store then renders the tab again. `remembered` belongs to the caller and holds the model
 * of each provider that was left, so that going back finds it again.
 */
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { useCloudCatalogStore, useLocalCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { GpuDeviceSelect } from "#renderer/catalogue/pickers/GpuDeviceSelect.tsx";
import { ModelProviderPanel } from "#renderer/catalogue/pickers/ModelProviderPanel.tsx";
import { placeOf } from "#renderer/catalogue/placeOf.ts";
import { SettingSwitch } from "#renderer/settings/rows/SettingRows.tsx";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { SectionHead } from "#renderer/ui/Rows.tsx";
import { Textarea } from "#renderer/ui/Textarea.tsx";
import { listCatalogModels } from "#utils/catalogue/catalogOptions.ts";
import { canRead } from "#utils/reasoning/whoReads.ts";
import { selectLanguageChoice } from "./activeModels.ts";
import { describeModel, listProviderOptions, useProviderKey } from "./providerOptions.ts";
import type { RemembersModels } from "./remembersModels.ts";
import { localPanelProps, useLocalOptions } from "./useLocalOptions.ts";

/** What tidies dictations up, answers, and writes summaries. */
export function LanguageTab({ remembered }: RemembersModels) {
	const { t } = useTranslation();
	// The revisions themselves aren't used. The registry is read during rendering and can't
	// announce a change, so without these two subscriptions the tab would go on showing the old
	// lists.
	useCloudCatalogStore((catalogue) => catalogue.revision); // the registry has new lists then
	useLocalCatalogStore((catalogue) => catalogue.revision);
	// A server of the user's own arrives here as "custom", so `provider` is the entry in the list
	// and not always the name in the settings.
	const { provider, model, server } = useSettingsStore(useShallow(selectLanguageChoice));
	const isOn = useSettingsStore((settings) => settings.useCleanupModel);
	const isLocal = provider === "local";
	const reader = useSettingsStore(useShallow(selectTextReader));
	// Either `false` or a text such as "gemma · place", from which an empty part is dropped. It is
	// shown only while the switch is off, to tell that notes are still read by this model.
	const readsNotes = canRead(reader) && [reader.model, placeOf(reader, t)].filter(Boolean).join(" · ");
	const local = useLocalOptions("llm", modelRegistry.getAllModels());
	const providers = modelRegistry.getCloudProviders();
	// Cloud services come first, then enterprise ones; the first group with models for this
	// provider wins. If neither has one, this is `undefined` and the panel gets an empty list.
	const listed = [providers, modelRegistry.getEnterpriseProviders()]
		.map((services) => listCatalogModels(services, provider))
		.find((models) => models.length > 0);

	// The addresses go along only while the provider stays the same: another model on one server
	// keeps its address, but a newly chosen provider isn't given the address of the one before.
	// They are read at the moment of the call, not when the tab was rendered.
	const assign = (id: string, chosen: string) => {
		const { textAgentCloudBaseUrl: cloudBaseUrl, textAgentRemoteUrl: remoteUrl } = getSettings();
		assignTextAgent({
			route: id === "local" ? "onDevice" : "ownProvider",
			provider: id,
			model: chosen,
			...(id === provider && { cloudBaseUrl, remoteUrl }),
		});
	};
	const chooseProvider = (id: string) => {
		// An empty model isn't noted, or it would wipe out an earlier choice. Going from "openai"
		// with "m" to a provider never visited assigns "" there; going back notes nothing for that
		// one and finds "m" again.
		if (model) remembered.set(provider, model);
		assign(id, remembered.get(id) ?? "");
	};
	// Also takes the name typed for a custom server. The provider stays the same then, so `assign`
	// passes the server's address on.
	const chooseModel = (id: string) => assign(provider, id);
	// `useProviderKey` is a hook called within the markup, so no early return may be put above
	// this one.
	return (
		<ModelProviderPanel
			enabled={isOn}
			onEnabledChange={(next) => getSettings().setUseCleanupModel(next)}
			enableLabel={t("settingsPage.modelSelection.enableTextProcessing")}
			enableDescription={
				!isOn && readsNotes
					? t("settingsPage.aiModels.stillReadsNotes", { reader: readsNotes })
					: t("settingsPage.aiModels.enableTextCleanupDescription")
			}
			providerOptions={listProviderOptions(providers)}
			providerId={provider}
			onProviderChange={chooseProvider}
			{...useProviderKey(provider)}
			apiKeyLabel={t("settingsPage.modelSelection.apiKey")}
			customEndpointUrl={server}
			modelId={model}
			onModelSelect={chooseModel}
			showCustomModelAlias={provider === "custom"}
			customModelAlias={model}
			onCustomModelAliasChange={chooseModel}
			{...(isLocal
				? localPanelProps("text", [local], chooseModel)
				: { modelOptions: (listed ?? []).map((one) => describeModel(one, t)) })}
			advancedContent={<LanguageAdvanced />}
		/>
	);
}

/**
 * Keeps no draft of the prompt: each change in the field goes straight to the store and comes back
 * as `value`, so there is nothing to save on leaving.
 */
function LanguageAdvanced() {
	const { t } = useTranslation();
	const prompt = useSettingsStore((settings) => settings.customPrompts.chatAgent);
	return (
		<>
			<div className="panel">
				<GpuDeviceSelect purpose="intelligence" />
				<SettingSwitch
					name="textAgentDisableThinking"
					text="reasoning.disableThinking.label"
					description="reasoning.disableThinking.help"
				/>
			</div>
			<SectionHead
				title={t("agentMode.settings.systemPrompt")}
				description={t("agentMode.settings.systemPromptDescription")}
			/>
			<Textarea
				className="block min-h-32 w-full font-mono"
				aria-label={t("agentMode.settings.systemPrompt")}
				placeholder={t("agentMode.settings.systemPromptPlaceholder")}
				value={prompt}
				onChange={({ target }) => getSettings().setCustomPrompt("chatAgent", target.value)}
			/>
		</>
	);
}
