/*
 * Lets the user choose the engine that works with text, and switch text cleanup on or off. Two
 * readers matter: the one in force from the settings, and one from an open choice that isn't in
 * force yet. The panel draws the open one if there is one. Picking a provider or a model goes
 * through `chooseEngines`, while a local model that arrives or is found is assigned directly. Both
 * paths change stores that this component listens to, so the panel follows without state of its
 * own.
 */
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { logger } from "#renderer/app/logger.ts";
import { assignTextAgent, findLeftModel } from "#renderer/catalogue/assignTextAgent.ts";
import { useCloudCatalogStore, useLocalCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { chooseEngines, useOpenChoices } from "#renderer/catalogue/chooseEngines.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { GpuDeviceSelect } from "#renderer/catalogue/pickers/GpuDeviceSelect.tsx";
import { ModelProviderPanel } from "#renderer/catalogue/pickers/ModelProviderPanel.tsx";
import { placeOf } from "#renderer/catalogue/placeOf.ts";
import { readModels } from "#renderer/catalogue/useInstalledModels.ts";
import { SettingSwitch } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { openModelSetup } from "#renderer/reasoning/openModelSetup.ts";
import { getTextReader, selectTextReader } from "#renderer/settings/selectors.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { SectionHead } from "#renderer/ui/Rows.tsx";
import { Textarea } from "#renderer/ui/Textarea.tsx";
import { listCatalogModels } from "#utils/catalogue/catalogOptions.ts";
import { entryOf } from "#utils/catalogue/presets/engineRoutes.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { canRead, readBy } from "#utils/reasoning/whoReads.ts";
import { describeModel, listProviderOptions, useOtherKey, useProviderKey } from "./providerOptions.ts";
import { localPanelProps, useLocalOptions } from "./useLocalOptions.ts";

/** What tidies dictations up, answers, and writes summaries. */
export function LanguageTab() {
	const { t } = useTranslation();
	useCloudCatalogStore((catalogue) => catalogue.revision); // the registry has new lists then
	useLocalCatalogStore((catalogue) => catalogue.revision);
	// Compared field by field, so a new object with equal contents causes no redraw.
	const inForce = useSettingsStore(useShallow(selectTextReader));
	const lookedAt = useOpenChoices(({ open }) => open.find(({ text }) => text)?.text);
	// `lookedAt` wins for everything that is drawn below; `inForce` is used where the text has to
	// tell what really happens now.
	const { model, address, ...reader } = lookedAt ?? inForce;
	const provider = entryOf(reader.provider);
	const isOn = useSettingsStore((settings) => settings.useCleanupModel);
	const isLocal = provider === "local";
	// Falsy if the reader in force can't read, and then the usual description is shown. Empty
	// parts are dropped before joining, so a missing place leaves the model alone without a
	// dangling dot.
	const readsNotes = canRead(inForce) && [inForce.model, placeOf(inForce, t)].filter(Boolean).join(" · ");
	const local = useLocalOptions("llm", modelRegistry.getAllModels());
	const providers = modelRegistry.getCloudProviders();
	// Cloud services are asked first, then enterprise ones, and the first list that isn't empty is
	// taken. If both are empty this is undefined, which the panel gets as an empty list.
	const listed = [providers, modelRegistry.getEnterpriseProviders()]
		.map((services) => listCatalogModels(services, provider))
		.find((models) => models.length > 0);

	/** Whoever comes back to this computer finds the model that they had, or another one that is here. */
	const findHere = (models: readonly { id: string; isDownloaded?: boolean }[]) => {
		const here = models.filter(({ isDownloaded }) => isDownloaded);
		// With a and b downloaded, a remembered a gives a; a remembered c, which is gone, gives b,
		// the last one. With nothing downloaded the result is undefined.
		return (here.find(({ id }) => id === findLeftModel()) ?? here.at(-1))?.id;
	};
	/** Whoever is quicker than the list of models has none yet. */
	const chooseOnceListed = async () => {
		const here = findHere(await readModels("llm"));
		// Asked afresh, since the user may have moved on during the wait. A model is only assigned
		// if the provider is still local and none was chosen meanwhile.
		const { provider: now, model: chosen } = getTextReader();
		if (here && now === "local" && !chosen) assignLocal(here);
	};
	const chooseProvider = (id: string) => {
		// A function, so that no model is looked up when the user returns to the provider in
		// force.
		const other = () => readBy(id, id === "local" ? findHere(local.options) : "");
		// Going back to the provider in force passes its whole reader, so its model and address
		// come back with it.
		chooseEngines({ text: id === inForce.provider ? inForce : other() });
		// `local.options` may not be filled yet at the first click; this looks again once the
		// models have been read.
		if (id === "local") inBackground(logger, "Finding a model of this computer", chooseOnceListed);
	};
	// The address goes along, or choosing a model at a custom endpoint would lose it.
	const chooseModel = (id: string) => chooseEngines({ text: readBy(provider, id, address) });
	// `chooseOnceListed` uses this from further up, which works because it only runs after the
	// render is through.
	const assignLocal = (arrived: string) => assignTextAgent(readBy("local", arrived));
	return (
		<ModelProviderPanel
			enabled={isOn}
			isOpen={isOn || lookedAt !== undefined} // a preset may lack its key
			onEnabledChange={(next) => {
				getSettings().setUseCleanupModel(next);
				// Drops each open choice that names a text engine and keeps the others. One left
				// behind would hold the panel open although the switch is off.
				if (!next) useOpenChoices.setState(({ open }) => ({ open: open.filter(({ text }) => !text) }));
			}}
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
			customEndpointUrl={address}
			onServerSetup={() => openModelSetup("llm")}
			modelId={model}
			isInForce={!lookedAt}
			alsoMissing={useOtherKey("text")}
			onModelSelect={chooseModel}
			showCustomModelAlias={provider === "custom"}
			customModelAlias={model}
			onCustomModelAliasChange={chooseModel}
			{...(isLocal
				? localPanelProps("text", [local], assignLocal)
				: { modelOptions: (listed ?? []).map((one) => describeModel(one, t)) })}
			advancedContent={<LanguageAdvanced />}
		/>
	);
}

function LanguageAdvanced() {
	const { t } = useTranslation();
	// The field shows the stored prompt and writes each change straight back, so there is no draft
	// to save or lose.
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
