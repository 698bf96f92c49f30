/*
 * Shows the speech engine in force and lets the user change it. The two engines of this computer,
 * whisper and parakeet, appear as one list under the provider "local", beside the online
 * providers. Picking a provider or a model calls `assignSpeech` with the route "onDevice" or
 * "ownProvider", and the settings store brings the result back into the tab. `remembered` serves
 * online providers only, since the settings hold a model for each local engine.
 */
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { useCloudCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { ModelProviderPanel } from "#renderer/catalogue/pickers/ModelProviderPanel.tsx";
import { useHasParakeet } from "#renderer/catalogue/useHasParakeet.ts";
import { SettingSwitch } from "#renderer/settings/rows/SettingRows.tsx";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { listCatalogModels } from "#utils/catalogue/catalogOptions.ts";
import { selectSpeechChoice } from "./activeModels.ts";
import { describeModel, listProviderOptions, useProviderKey } from "./providerOptions.ts";
import type { RemembersModels } from "./remembersModels.ts";
import { SpeechAdvanced } from "./SpeechAdvanced.tsx";
import { localPanelProps, useLocalOptions } from "./useLocalOptions.ts";

/**
 * Turns the registry's record into a list in which each model carries its key: { small: {…},
 * default: {…} } gives one entry with the id "small". The id is set after the spread, so the key
 * wins over an `id` in the model itself.
 */
const withIds = <M extends object>(models: Record<string, M>) =>
	Object.entries(models)
		.filter(([id]) => id !== "default") // another name of one of them
		.map(([id, model]) => ({ ...model, id }));

/** What hears dictations, notes and meetings. */
export function SpeechTab({ remembered }: RemembersModels) {
	const { t } = useTranslation();
	useCloudCatalogStore((catalogue) => catalogue.revision); // the registry has new lists then
	// `isWhisper` is true for every route but parakeet, online ones included, so it says something
	// only together with `isLocal`.
	const { provider, model, server, isLocal, isWhisper } = useSettingsStore(useShallow(selectSpeechChoice));
	// Both engines are asked on each render, whichever is in force, because hooks can't depend on
	// a condition and the list shows the two together.
	const whisper = useLocalOptions("whisper", withIds(modelRegistry.getWhisperModels()));
	const parakeet = useLocalOptions("parakeet", withIds(modelRegistry.getParakeetModels()));
	const hasParakeet = useHasParakeet();
	/** Without their engine, only those that take room here. */
	const usable = parakeet.options.filter(
		({ id, isDownloaded }) => hasParakeet || isDownloaded || id === model,
	);
	const providers = modelRegistry.getTranscriptionProviders();

	const chooseLocal = (localModel: string) => {
		// The panel passes only an id, so the engine is found by looking it up among the parakeet
		// models. An id that isn't there counts as whisper's.
		const isParakeet = Object.hasOwn(modelRegistry.getParakeetModels(), localModel);
		assignSpeech({ route: "onDevice", localProvider: isParakeet ? "nvidia" : "whisper", localModel });
	};
	// The address in force goes along with the new model. `||` also passes over an empty `server`
	// and takes the address from the settings instead.
	const chooseModel = (cloudModel: string) =>
		assignSpeech({
			route: "ownProvider",
			cloudProvider: provider,
			cloudModel,
			cloudBaseUrl: server || getSettings().cloudTranscriptionBaseUrl,
		});
	const chooseProvider = (id: string) => {
		const { localTranscriptionProvider: localProvider, whisperModel, parakeetModel } = getSettings();
		// Must look at the provider being left, not at `id`. A local model isn't noted, as the
		// settings have it already.
		if (!isLocal) remembered.set(provider, model);
		// For a provider not visited before there is no remembered model, and `assignSpeech` gets
		// `undefined`, where the language tab passes an empty text.
		if (id !== "local")
			return assignSpeech({ route: "ownProvider", cloudProvider: id, cloudModel: remembered.get(id) });
		// Coming back to this computer takes up the stored engine with its own model: "nvidia"
		// brings the parakeet model, any other value the whisper one.
		const localModel = localProvider === "nvidia" ? parakeetModel : whisperModel;
		assignSpeech({ route: "onDevice", localProvider, localModel });
	};
	// A typed model name is written directly to its setting, without `assignSpeech`, so provider
	// and address stay untouched. `isUseless` keeps parakeet models from standing in for a deleted
	// whisper model when their engine is missing.
	return (
		<>
			<div className="panel">
				<SettingSwitch name="speakerDiarizationEnabled" text="settings.meeting.speakerDetection.title" />
			</div>
			<ModelProviderPanel
				role="stt"
				providerOptions={listProviderOptions(providers)}
				providerId={provider}
				onProviderChange={chooseProvider}
				{...useProviderKey(provider)}
				apiKeyLabel={t("settingsPage.modelSelection.apiKey")}
				customEndpointUrl={server}
				modelId={model}
				onModelSelect={isLocal ? chooseLocal : chooseModel}
				showCustomModelAlias={provider === "custom"}
				customModelAlias={model}
				onCustomModelAliasChange={(name) => getSettings().setCloudTranscriptionModel(name)}
				{...(isLocal
					? localPanelProps(
							"speech",
							[whisper, { ...parakeet, options: usable, isUseless: !hasParakeet }],
							chooseLocal,
						)
					: { modelOptions: listCatalogModels(providers, provider).map((one) => describeModel(one, t)) })}
				advancedContent={<SpeechAdvanced hasVoiceDetection={isLocal && isWhisper} />}
			/>
		</>
	);
}
