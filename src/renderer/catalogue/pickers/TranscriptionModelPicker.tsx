/*
 * Lets the user choose what turns speech into text, and reports each part of the choice to the
 * parent through callbacks. The main component decides between `LocalSpeech` and `CloudSpeech`.
 * The local side keeps the open engine tab in its own state, which follows the parent's. The cloud
 * side reads providers from the registry and, unless `modelsOnly` is set, repairs a choice that
 * has become impossible. Parts of a choice go out as separate calls, the provider before the
 * model.
 */
import { Cloud, Laptop } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { PROVIDERS, SPEECH_PROVIDERS } from "#config/providers.ts";
import { useCloudCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { localSpeechModels } from "#renderer/catalogue/localSpeechModels.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { useHasParakeet } from "#renderer/catalogue/useHasParakeet.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import type { LocalTranscriptionProvider } from "#types/inference.ts";
import { firstSpeechModel, repairSpeechChoice } from "#utils/catalogue/repairSpeechChoice.ts";
import { GpuAcceleration } from "./GpuAcceleration.tsx";
import { LocalModelCards } from "./LocalModelCards.tsx";
import type { ColorScheme } from "./modelCard.ts";
import { ProviderTabs } from "./ProviderTabs.tsx";
import { CustomSpeechFields, SpeechProviderFields } from "./SpeechProviderFields.tsx";

export interface TranscriptionModelPickerProps {
	selectedCloudProvider: string;
	onCloudProviderSelect: (providerId: string) => void;
	selectedCloudModel: string;
	onCloudModelSelect: (modelId: string) => void;
	selectedLocalModel: string;
	/** "" clears the choice. */
	onLocalModelSelect: (modelId: string) => void;
	selectedLocalProvider?: LocalTranscriptionProvider;
	onLocalProviderSelect?: (provider: LocalTranscriptionProvider) => void;
	/** Counts where `mode` is absent. */
	useLocalWhisper: boolean;
	onModeChange?: (isLocal: boolean) => void;
	cloudTranscriptionBaseUrl?: string;
	setCloudTranscriptionBaseUrl?: (url: string) => void;
	className?: string;
	/** "settings", or any other place. */
	variant?: string;
	/** Given, there is no switch between cloud and this computer. */
	mode?: string;
	streamingOnly?: boolean;
	allowedProviders?: readonly string[];
	/** Only the lists of models: whoever opens them chooses nothing by that. */
	modelsOnly?: boolean;
}

/** How speech becomes text: at a provider, or on this computer. The default export, for places that load it late. */
export default function TranscriptionModelPicker(props: TranscriptionModelPickerProps) {
	const { mode, modelsOnly, onModeChange, variant = "settings", className } = props;
	const { t } = useTranslation();
	// A given `mode` outweighs `useLocalWhisper`, and anything other than "local" means cloud.
	const isLocal = mode === undefined ? props.useLocalWhisper : mode === "local";
	const colorScheme = variant === "settings" ? "purple" : "blue";
	return (
		<div className={classes("grid min-w-0 gap-3", className)}>
			{!modelsOnly && mode === undefined && onModeChange && (
				<Segmented
					label={t("studio.engine.stt")}
					size="md"
					className="grid! grid-cols-2"
					value={isLocal ? "local" : "cloud"}
					onChange={(next) => onModeChange(next === "local")}
					segments={[
						{ value: "cloud", label: t("common.cloud"), icon: Cloud },
						{ value: "local", label: t("common.local"), icon: Laptop },
					]}
				/>
			)}
			{isLocal ? <LocalSpeech {...props} colorScheme={colorScheme} /> : <CloudSpeech {...props} />}
		</div>
	);
}

const LOCAL_TABS: readonly { id: LocalTranscriptionProvider; name: string }[] = [
	{ id: "whisper", name: "OpenAI" },
	{ id: "nvidia", name: "NVIDIA" },
];

function LocalSpeech(props: TranscriptionModelPickerProps & { colorScheme: ColorScheme }) {
	const { selectedLocalProvider = "whisper", onLocalProviderSelect, onLocalModelSelect, modelsOnly } = props;
	// The open tab is state of its own, so it can change even where the parent passes no
	// `onLocalProviderSelect`.
	const [engine, setEngine] = useState(selectedLocalProvider);
	const [followed, setFollowed] = useState(selectedLocalProvider);
	// Setting state while rendering makes React start over before it shows the old tab. If the
	// parent goes from "whisper" to "nvidia", both states become "nvidia", and the next pass finds
	// them equal. Without updating `followed` this would never end.
	if (followed !== selectedLocalProvider) {
		setFollowed(selectedLocalProvider);
		setEngine(selectedLocalProvider);
	}
	const isWhisper = engine === "whisper";
	// Without Parakeet the tabs are hidden, except when the engine is already "nvidia": then they
	// are the way back to Whisper.
	const hasParakeet = useHasParakeet();
	const { id, models } = localSpeechModels[isWhisper ? "whisper" : "parakeet"];
	return (
		<>
			{!modelsOnly && (hasParakeet || !isWhisper) && (
				<ProviderTabs
					providers={LOCAL_TABS}
					selectedId={engine}
					onSelect={(chosen) => {
						const next = chosen === "nvidia" ? "nvidia" : "whisper";
						setEngine(next);
						onLocalProviderSelect?.(next);
					}}
				/>
			)}
			{!modelsOnly && isWhisper && <GpuAcceleration />}
			<LocalModelCards
				key={engine}
				modelType={isWhisper ? "whisper" : "parakeet"}
				models={models}
				providerId={id}
				selectedModel={props.selectedLocalModel}
				onModelSelect={(model) => {
					// The engine goes out with the model, ahead of it, so that the parent doesn't
					// file the model under another engine that it still holds.
					onLocalProviderSelect?.(engine);
					onLocalModelSelect(model);
				}}
				onMissing={(installed) => {
					// One that isn't listed belongs to the other engine.
					if (modelsOnly || !isWhisper || !installed.some((model) => model.id === props.selectedLocalModel))
						return;
					// Reached only when the selected Whisper model is in the list. The first
					// downloaded one takes its place; if none is downloaded, the choice is
					// cleared.
					onLocalModelSelect(installed.find(({ isDownloaded }) => isDownloaded)?.id ?? "");
				}}
				colorScheme={props.colorScheme}
			/>
		</>
	);
}

function CloudSpeech(props: TranscriptionModelPickerProps) {
	const { selectedCloudProvider: provider, selectedCloudModel: model, allowedProviders, modelsOnly } = props;
	const { cloudTranscriptionBaseUrl: address = "", setCloudTranscriptionBaseUrl } = props;
	const { t } = useTranslation();
	// Subscribing to the number renders this again when the catalogue changes, which is what makes
	// the registry calls below read the new lists.
	const revision = useCloudCatalogStore((catalogue) => catalogue.revision); // the registry has new lists then
	const providers = props.streamingOnly
		? modelRegistry.getStreamingTranscriptionProviders()
		: modelRegistry.getTranscriptionProviders();
	// Absent or empty parts are skipped, so a provider without a model changes the provider alone.
	const choose = (next: { provider?: string; model?: string }) => {
		if (next.provider) props.onCloudProviderSelect(next.provider);
		if (next.model) props.onCloudModelSelect(next.model);
	};

	// An effect event sees the latest props without being a dependency. Typing a model name or an
	// address therefore starts no repair that would overwrite it halfway.
	const repair = useEffectEvent(() => {
		if (!modelsOnly) choose(repairSpeechChoice({ provider, model, address }, providers, allowedProviders));
	});
	// Joined to text because a parent may pass a new array on each render: ["a", "b"] is "a,b"
	// each time, and the effect stays quiet.
	const admitted = allowedProviders?.join();
	// biome-ignore lint/correctness/useExhaustiveDependencies: a choice may become impossible with each of them
	useEffect(() => repair(), [provider, admitted, revision]);

	// The order of the tabs is that of `SPEECH_PROVIDERS`. A given `allowedProviders` decides
	// alone, so "custom" must be named in it, and an id in it gets a tab even if the registry
	// lists no such provider.
	const tabs = SPEECH_PROVIDERS.filter((id) =>
		allowedProviders
			? allowedProviders.includes(id)
			: id === "custom" || providers.some((one) => one.id === id),
	);
	const open = (id: string) => {
		const listed = providers.find((one) => one.id === id);
		// A listed provider brings its own address along. An id that isn't listed leaves the
		// address as it was.
		if (listed) setCloudTranscriptionBaseUrl?.(listed.baseUrl);
		choose({ provider: id, model: firstSpeechModel(providers, id) });
	};
	return (
		<>
			{!modelsOnly && tabs.length > 0 && (
				<ProviderTabs
					providers={tabs.map((id) => ({
						id,
						name: id === "custom" ? t("transcription.customProvider") : PROVIDERS[id].label,
					}))}
					selectedId={provider}
					onSelect={open}
					scrollable
				/>
			)}
			{provider === "custom" ? (
				<CustomSpeechFields {...props} providers={providers} choose={choose} />
			) : (
				<SpeechProviderFields {...props} providers={providers} />
			)}
		</>
	);
}
