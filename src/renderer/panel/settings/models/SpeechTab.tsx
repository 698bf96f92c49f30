/*
 * Draws the tab on which the user chooses what turns speech into text. It shows the choice that is
 * being looked at, if an open one includes speech, and otherwise the one in force. Clicks on a
 * provider or a model go through chooseEngines, while a downloaded model is assigned directly when
 * it arrives. The models of this computer come from two engines and are joined by localPanelProps;
 * those of a service come from the registry.
 */
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { useCloudCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { chooseEngines, useOpenChoices } from "#renderer/catalogue/chooseEngines.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { ModelProviderPanel } from "#renderer/catalogue/pickers/ModelProviderPanel.tsx";
import { useHasParakeet } from "#renderer/catalogue/useHasParakeet.ts";
import { SettingSwitch } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { openModelSetup } from "#renderer/reasoning/openModelSetup.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { listCatalogModels } from "#utils/catalogue/catalogOptions.ts";
import { byService, onThisComputer, whoHears, whoHearsHere } from "#utils/speech/whoHears.ts";
import { describeModel, listProviderOptions, useOtherKey, useProviderKey } from "./providerOptions.ts";
import { SpeechAdvanced } from "./SpeechAdvanced.tsx";
import { localPanelProps, useLocalOptions } from "./useLocalOptions.ts";

/**
 * Makes a list of a record, with each key as the id. The id is written after the spread, so the
 * key wins over an id that the model may carry itself.
 */
const withIds = <M extends object>(models: Record<string, M>) =>
	Object.entries(models)
		.filter(([id]) => id !== "default") // another name of one of them
		.map(([id, model]) => ({ ...model, id }));

/** What hears dictations, notes and meetings. */
export function SpeechTab() {
	const { t } = useTranslation();
	useCloudCatalogStore((catalogue) => catalogue.revision); // the registry has new lists then
	// useShallow compares the result field by field, so a new object with equal fields doesn't
	// cause another draw.
	const inForce = useSettingsStore(useShallow(whoHears));
	// Undefined if no open choice includes speech; the panel is then told that what it shows is in
	// force.
	const lookedAt = useOpenChoices(({ open }) => open.find(({ speech }) => speech)?.speech);
	const { route, provider, model, address } = lookedAt ?? inForce;
	const isLocal = provider === "local";
	const whisper = useLocalOptions("whisper", withIds(modelRegistry.getWhisperModels()));
	const parakeet = useLocalOptions("parakeet", withIds(modelRegistry.getParakeetModels()));
	// Decides two things: which Parakeet models are listed, and whether they may take the place of
	// a deleted model.
	const hasParakeet = useHasParakeet();
	/** Without their engine, only those that take room here. */
	const usable = parakeet.options.filter(
		({ id, isDownloaded }) => hasParakeet || isDownloaded || id === model,
	);
	const providers = modelRegistry.getTranscriptionProviders();

	// The engine follows from the registry that lists the model; a name that Parakeet's doesn't
	// have goes to Whisper.
	const byLocal = (localModel: string) => {
		const isParakeet = Object.hasOwn(modelRegistry.getParakeetModels(), localModel);
		return onThisComputer(isParakeet ? "nvidia" : "whisper", localModel);
	};
	// Belongs to the provider that is shown, which may be one that is only being looked at.
	const chooseModel = (name: string) =>
		chooseEngines({ speech: isLocal ? byLocal(name) : byService(provider, name, address) });
	// Going back to the provider in force restores its whole choice, model included. Another
	// service starts without a model, and "local" is worked out from the settings as they are at
	// the click.
	const chooseProvider = (id: string) => {
		const other = () => (id === "local" ? whoHearsHere(getSettings()) : byService(id, ""));
		chooseEngines({ speech: id === inForce.provider ? inForce : other() });
	};
	// The hooks for the keys are called for every provider, "local" too: moved into the isLocal
	// branch, their order would change between draws, which React forbids.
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
				customEndpointUrl={address}
				onServerSetup={() => openModelSetup("stt")}
				modelId={model}
				isInForce={!lookedAt}
				alsoMissing={useOtherKey("speech")}
				onModelSelect={chooseModel}
				showCustomModelAlias={provider === "custom"}
				customModelAlias={model}
				onCustomModelAliasChange={(name) => getSettings().setCloudTranscriptionModel(name)}
				{...(isLocal
					? localPanelProps(
							"speech",
							[whisper, { ...parakeet, options: usable, isUseless: !hasParakeet }],
							(arrived) => assignSpeech(byLocal(arrived)), // whatever is being looked at by then
						)
					: { modelOptions: listCatalogModels(providers, provider).map((one) => describeModel(one, t)) })}
				advancedContent={<SpeechAdvanced hasVoiceDetection={route === "whisper"} />}
			/>
		</>
	);
}
