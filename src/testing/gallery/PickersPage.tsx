/*
 * Shows the model pickers with invented cards, downloads and providers, beside pickers fed from
 * the real model registry. Small wrapper components hold the selection in state, so that choices
 * can be tried, while downloads, deletions and key changes lead to an empty handler. One list of
 * sample cards is used twice: directly in the card list, and renamed into the option shape that
 * the provider panel takes.
 */
import { useState } from "react";
import { localSpeechModels } from "#renderer/catalogue/localSpeechModels.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { ApiKeyInput } from "#renderer/catalogue/pickers/ApiKeyInput.tsx";
import { DownloadProgressBanner } from "#renderer/catalogue/pickers/DownloadProgressBanner.tsx";
import { GpuBox } from "#renderer/catalogue/pickers/GpuAcceleration.tsx";
import { GpuDeviceSelect } from "#renderer/catalogue/pickers/GpuDeviceSelect.tsx";
import { LocalModelPicker } from "#renderer/catalogue/pickers/LocalModelPicker.tsx";
import { ModelCardList } from "#renderer/catalogue/pickers/ModelCardList.tsx";
import {
	ModelProviderPanel,
	type ModelProviderPanelProps,
} from "#renderer/catalogue/pickers/ModelProviderPanel.tsx";
import type { ModelCardOption } from "#renderer/catalogue/pickers/modelCard.ts";
import { ProviderTabs } from "#renderer/catalogue/pickers/ProviderTabs.tsx";
import TranscriptionModelPicker from "#renderer/catalogue/pickers/TranscriptionModelPicker.tsx";
import type { LocalTranscriptionProvider } from "#types/inference.ts";
import { Group } from "./Group.tsx";

/**
 * Takes the calls that would download, delete or store something. Choices go to real state setters
 * instead.
 */
const nothing = () => {};
/**
 * Both columns share these classes. They stand side by side from the lg breakpoint on and below
 * each other on narrower windows.
 */
const column = "grid min-w-0 content-start gap-7 px-6 pt-7 pb-8";

/** Every picker of models in every state, also those that no screen shows yet: `npm run look pickers`. */
export function PickersPage() {
	// Each Speech and Panel is a separate instance with its own state, so a choice made in one
	// doesn't move the others.
	return (
		<main className="grid min-h-screen bg-surface lg:grid-cols-2">
			<div className={column}>
				<Cards />
				<Downloads />
				<Tabs />
				<Group title="Models of this computer, as they are">
					<LocalModels />
				</Group>
			</div>
			<div className={column}>
				<Group title="Speech, at a provider and here">
					<Speech provider="openai" isLocal={false} />
					<Speech provider="custom" isLocal={false} />
					<Speech provider="openai" isLocal />
				</Group>
				<Group title="Provider and model">
					<Panel providerId="groq" apiKey="" modelId="" />
					<Panel providerId="custom" customEndpointUrl="https://api.example.com/v1" />
					<Panel
						providerId="local"
						isLocalMode
						modelId="turbo"
						downloadingModel="small"
						downloadProgress={{ percentage: 45, downloadedBytes: 2.1e8, totalBytes: 4.7e8 }}
						advancedContent={<GpuDeviceSelect purpose="transcription" />}
					/>
				</Group>
			</div>
		</main>
	);
}

/**
 * Fills in what a sample leaves out. The change is spread last and so wins over the defaults: the
 * card "large" keeps the label "large" and the size 1.5GB, but gets the fit "noDisk" instead of
 * "fits".
 */
const card = (change: Partial<ModelCardOption> & { value: string }): ModelCardOption => ({
	label: change.value,
	sizeLabel: "1.5GB",
	fit: "fits",
	...change,
});
/**
 * Covers the combinations a card can show: downloaded, downloading, recommended, failed, and each
 * fit with its label. The values must differ from each other, because they become option ids
 * further down. This list calls card while the module loads, so card has to be defined above it.
 */
const localCards = [
	card({
		value: "turbo",
		isDownloaded: true,
		detail: "Close to Large's accuracy in a fraction of the time.",
	}),
	card({ value: "base", isDownloaded: true, recommended: true }),
	card({ value: "small", isDownloading: true, specUrl: "https://example.com" }),
	card({ value: "gemma-4b", recommended: true, fit: "tight", fitLabel: "Tight fit" }),
	card({
		value: "A model with a very long name that has to go on in a second line 70b",
		fit: "exceeds",
		fitLabel: "Needs 43 GB",
	}),
	card({
		value: "tiny",
		fit: "unknown",
		error: "Download timed out. Check your internet connection and try again.",
	}),
	card({ value: "large", fit: "noDisk", fitLabel: "Needs 4 GB free" }),
];

/**
 * The third list gets no models at all, to show what is drawn when there is nothing to choose
 * from.
 */
function Cards() {
	// Starts on a value that exists in localCards, so a card is selected from the beginning. The
	// list of the provider has its own state, as the two selections are independent.
	const [local, setLocal] = useState("turbo");
	const [service, setService] = useState("gpt-5-mini");
	return (
		<Group title="Cards: of this computer, of a provider, none">
			<ModelCardList
				role="stt"
				models={localCards}
				selectedModel={local}
				onModelSelect={setLocal}
				onDownload={nothing}
				onDelete={nothing}
				onCancelDownload={nothing}
				searchable
			/>
			<ModelCardList
				models={[
					{ value: "gpt-5-mini", label: "GPT-5 Mini", description: "Fast and cost-efficient" },
					{ value: "gpt-5.2", label: "GPT-5.2", description: "Strong reasoning model", recommended: true },
				]}
				selectedModel={service}
				onModelSelect={setService}
				colorScheme="blue"
			/>
			<ModelCardList models={[]} selectedModel="" onModelSelect={nothing} onDownload={nothing} />
		</Group>
	);
}

/**
 * The first banner has matching numbers: 2.1e8 of 4.7e8 bytes is about 45 percent. The second has
 * a total of 0, so no share can be worked out from its bytes. The third stands at 100 percent with
 * isInstalling set, the stage after the download. Being a const, this component must not be
 * rendered before the module has finished loading.
 */
const Downloads = () => (
	<Group title="Downloads, graphics card, keys">
		<DownloadProgressBanner
			modelName="small"
			progress={{ percentage: 45, downloadedBytes: 2.1e8, totalBytes: 4.7e8, speed: 8.4, eta: 90 }}
		/>
		<DownloadProgressBanner
			modelName="gemma-3-12b-it-q4_k_m"
			progress={{ percentage: 0, downloadedBytes: 1.234e9, totalBytes: 0 }}
		/>
		<DownloadProgressBanner
			modelName="Parakeet"
			progress={{ percentage: 100, downloadedBytes: 1, totalBytes: 1 }}
			isInstalling
		/>
		<GpuBox isActive={false} onEnable={nothing} onRemove={nothing} onDismiss={nothing} />
		<GpuBox isActive onEnable={nothing} onRemove={nothing} onDismiss={nothing} />
		<ApiKeyInput apiKey="sk-0123456789abcdef" setApiKey={nothing} label="Stored" />
		<ApiKeyInput apiKey="" setApiKey={nothing} label="None" />
	</Group>
);

/**
 * Turns plain ids into tabs, with the id also used as the name. Only "groq" is recommended and
 * only "llama" is disabled; the label "Soon" is on every entry, though only one of them is
 * disabled.
 */
const tabs = [
	"openai",
	"anthropic",
	"gemini",
	"groq",
	"mistral",
	"qwen",
	"llama",
	"gemma",
	"nvidia",
	"bedrock",
	"azure",
	"vertex",
	"openrouter",
	"custom",
	"local",
].map((id) => ({
	id,
	name: id,
	recommended: id === "groq",
	disabled: id === "llama",
	disabledLabel: "Soon",
}));

function Tabs() {
	// Starts on "vertex", the twelfth of fifteen tabs, so the selected tab lies far along the
	// scrollable row.
	const [chosen, setChosen] = useState("vertex");
	return (
		<Group title="Providers">
			<ProviderTabs providers={tabs} selectedId={chosen} onSelect={setChosen} scrollable />
		</Group>
	);
}

/**
 * Uses the registry's own entries, so this group changes when the catalogue does.
 */
function LocalModels() {
	// The Parakeet entry is appended last, so the list has at least one element and reading the
	// first id below is sound.
	const providers = [...modelRegistry.getAllProviders(), localSpeechModels.parakeet];
	const [provider, setProvider] = useState(providers[0]!.id);
	const [model, setModel] = useState("");
	// The key changes together with modelType, so going to or from "nvidia" mounts a fresh picker,
	// while a move between two other providers keeps the same one. Provider and model live in this
	// component and outlast the remount.
	return (
		<LocalModelPicker
			key={provider === "nvidia" ? "parakeet" : "llm"}
			modelType={provider === "nvidia" ? "parakeet" : "llm"}
			providers={providers}
			selectedProvider={provider}
			onProviderSelect={setProvider}
			selectedModel={model}
			onModelSelect={setModel}
		/>
	);
}

/**
 * The props are only starting values: useState reads them on the first render, and later changes
 * to them would have no effect.
 */
function Speech(start: { provider: string; isLocal: boolean }) {
	const [isLocal, setIsLocal] = useState(start.isLocal);
	const [provider, setProvider] = useState(start.provider);
	const [model, setModel] = useState("");
	const [address, setAddress] = useState("");
	// The local engine and model are kept apart from the provider and its model, so switching the
	// mode back and forth loses neither choice.
	const [engine, setEngine] = useState<LocalTranscriptionProvider>("whisper");
	const [localModel, setLocalModel] = useState("");
	return (
		<TranscriptionModelPicker
			useLocalWhisper={isLocal}
			onModeChange={setIsLocal}
			selectedCloudProvider={provider}
			onCloudProviderSelect={setProvider}
			selectedCloudModel={model}
			onCloudModelSelect={setModel}
			cloudTranscriptionBaseUrl={address}
			setCloudTranscriptionBaseUrl={setAddress}
			selectedLocalProvider={engine}
			onLocalProviderSelect={setEngine}
			selectedLocalModel={localModel}
			onLocalModelSelect={setLocalModel}
		/>
	);
}

/**
 * Everything but "local" requires a key, "custom" included.
 */
const providerOptions = ["local", "openai", "groq", "custom"].map((id) => ({
	id,
	name: id,
	requiresKey: id !== "local",
	isCustom: id === "custom",
}));
/**
 * Renames value, label and sizeLabel to id, name and size, and passes the remaining fields on
 * untouched. The card "turbo" becomes an option with id and name "turbo" and size "1.5GB", still
 * marked as downloaded.
 */
const options = localCards.map(({ value, label, sizeLabel, ...model }) => ({
	...model,
	id: value,
	name: label,
	description: "What it is good at",
	size: sizeLabel,
}));

/**
 * Defaults come first, then the caller's props, then modelId. This order matters: the caller can
 * replace any default, but the selection must come from state, or a passed modelId would pin it
 * and clicks would show no effect.
 */
function Panel(change: Partial<ModelProviderPanelProps> & { providerId: string }) {
	// The given model is only the first selection. The local panel starts on "turbo"; the custom
	// one passes none and falls back to the empty string.
	const [model, setModel] = useState(change.modelId ?? "");
	// Changes only in the groq panel. The others get no handler for it, so they stay enabled.
	const [isOn, setIsOn] = useState(true);
	// A hosted provider shows the key field and the on/off switch, and its options lose their
	// size, since nothing is downloaded. The "custom" panel starts with an empty model list, and
	// "local" takes the options as they are.
	const isService = change.providerId === "groq";
	return (
		<ModelProviderPanel
			role="stt"
			enabled={isOn}
			onEnabledChange={isService ? setIsOn : undefined}
			enableLabel="Enable text processing"
			providerOptions={providerOptions}
			onProviderChange={nothing}
			showApiKey={isService}
			apiKey=""
			apiKeyLabel="API Key"
			onApiKeyChange={nothing}
			customEndpointUrl=""
			onCustomEndpointUrlChange={nothing}
			onFetchCustomModels={nothing}
			modelOptions={
				change.providerId === "custom"
					? []
					: isService
						? options.map((one) => ({ ...one, size: undefined }))
						: options
			}
			onModelSelect={setModel}
			showCustomModelAlias={change.providerId === "custom"}
			customModelAlias=""
			onCustomModelAliasChange={nothing}
			onDownload={nothing}
			onDelete={nothing}
			onCancelDownload={nothing}
			{...change}
			modelId={model}
		/>
	);
}
