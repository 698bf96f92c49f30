import type { InferenceMode, LocalTranscriptionProvider } from "#types/inference.ts";
import type { ResolvedModelTier } from "#utils/catalogue/catalogueRecords.ts";
import { readBy, settingsOf, type TextReader, whoReads } from "#utils/reasoning/whoReads.ts";
import {
	byService,
	engineOf,
	type HearerSettings,
	onThisComputer,
	type SpeechHearer,
	whoHears,
	whoHearsElsewhere,
	whoHearsHere,
} from "#utils/speech/whoHears.ts";
import { isOwnServer } from "./engineRoutes.ts";

/** The maker's cloud belongs to an account, not to a preset. */
type PresetRoute = "onDevice" | "ownProvider";
export interface PresetSttConfig {
	route: PresetRoute;
	localProvider: LocalTranscriptionProvider;
	localModel: string;
	cloudProvider: string;
	cloudModel: string;
	cloudMode: string;
	cloudBaseUrl: string;
}
export interface PresetLlmConfig {
	route: PresetRoute;
	provider: string;
	model: string;
	mode: string;
	cloudMode: string;
	cloudBaseUrl: string;
	remoteUrl: string;
	/** Kept for whoever reads the preset; neither compared nor applied. */
	disableThinking: boolean;
}
/** Which engines work together. Keys and what is installed belong to one computer, and presets travel. */
export interface ModelPresetConfig {
	stt: PresetSttConfig;
	llm: PresetLlmConfig;
}
export interface ModelPreset extends ModelPresetConfig {
	id: string;
	/** May be empty beside a `nameKey`. */
	name: string;
	nameKey?: string;
	tagline?: string;
	taglineKey?: string;
	/** It came with the catalogue. */
	builtin?: boolean;
	createdAt?: string;
}

const text = (value: unknown): string => (typeof value === "string" ? value.trim() : "");
const readRoute = (route: unknown): PresetRoute => (route === "onDevice" ? "onDevice" : "ownProvider");
type Loose<T> = { [K in keyof T]?: unknown };

const readStt = (half: Loose<PresetSttConfig> = {}): PresetSttConfig => ({
	route: readRoute(half.route),
	localProvider: half.localProvider === "nvidia" ? "nvidia" : "whisper",
	localModel: text(half.localModel),
	cloudProvider: text(half.cloudProvider),
	cloudModel: text(half.cloudModel),
	cloudMode: text(half.cloudMode),
	cloudBaseUrl: text(half.cloudBaseUrl),
});
const readLlm = (half: Loose<PresetLlmConfig> = {}): PresetLlmConfig => ({
	route: readRoute(half.route),
	provider: text(half.provider),
	model: text(half.model),
	mode: text(half.mode),
	cloudMode: text(half.cloudMode),
	cloudBaseUrl: text(half.cloudBaseUrl),
	remoteUrl: text(half.remoteUrl),
	disableThinking: half.disableThinking === true,
});

export function captureSttConfig(settings: HearerSettings): PresetSttConfig {
	const [here, service] = [whoHearsHere(settings), whoHearsElsewhere(settings)];
	return readStt({
		route: whoHears(settings).provider === "local" ? "onDevice" : "ownProvider",
		localProvider: engineOf(here),
		localModel: here.model,
		cloudProvider: service.provider,
		cloudModel: service.model,
		cloudMode: service.route === "account" ? "orvasi" : "byok",
		cloudBaseUrl: service.address,
	});
}
export const hearerOf = (stt: PresetSttConfig): SpeechHearer =>
	stt.route === "onDevice"
		? onThisComputer(stt.localProvider, stt.localModel)
		: byService(stt.cloudProvider, stt.cloudModel, stt.cloudBaseUrl);

export function captureLlmConfig(reader: TextReader, disableThinking = false): PresetLlmConfig {
	const settings = settingsOf(reader);
	return readLlm({
		route: reader.provider === "local" ? "onDevice" : "ownProvider",
		provider: settings.textAgentProvider,
		model: settings.textAgentModel,
		mode: settings.textAgentMode,
		cloudMode: settings.textAgentCloudMode,
		cloudBaseUrl: settings.textAgentCloudBaseUrl,
		remoteUrl: settings.textAgentRemoteUrl,
		disableThinking,
	});
}
export function readerOf({ route, ...llm }: PresetLlmConfig): TextReader {
	if (route === "onDevice") return readBy("local", llm.model);
	const { provider, model, address } = whoReads({ ...llm, mode: llm.mode as InferenceMode });
	return readBy(provider, model, address);
}

/** Some fields differ between engines that are the same: those of the other route, and an address that nobody chose. */
export function configsMatch(a: ModelPresetConfig, b: ModelPresetConfig): boolean {
	const enginesOf = ({ stt, llm }: ModelPresetConfig) => [hearerOf(stt), readerOf(llm)];
	return JSON.stringify(enginesOf(a)) === JSON.stringify(enginesOf(b));
}

export type PresetReadiness = "ready" | "needsDownload" | "needsKey" | "unavailable";
export type PresetModelKind = "whisper" | "parakeet" | "llm";
export interface ReadinessContext {
	isModelKnown(kind: PresetModelKind, id: string): boolean;
	isModelInstalled(kind: PresetModelKind, id: string): boolean;
	hasApiKey(provider: string): boolean;
}

/** What each half asks of a provider; those on this computer ask nothing. */
const hostedHalves = ({ stt, llm }: ModelPresetConfig) => [
	...(stt.route === "ownProvider"
		? [{ provider: stt.cloudProvider, model: stt.cloudModel, cloudMode: stt.cloudMode }]
		: []),
	...(llm.route === "ownProvider" ? [llm] : []),
];
/** It can't be chosen by a preset: applied, it would end the account's dictation. */
export const usesMakersCloud = (config: ModelPresetConfig): boolean =>
	hostedHalves(config).some(({ provider, cloudMode }) => provider === "orvasi" || cloudMode === "orvasi");

/** What keeps a preset from working on this computer. No download helps a model that no catalogue knows. */
export function describeReadiness(config: ModelPresetConfig, machine: ReadinessContext): PresetReadiness {
	const { stt, llm } = config;
	const speechKind = stt.localProvider === "nvidia" ? "parakeet" : "whisper";
	const local: [PresetModelKind, string][] = [];
	if (stt.route === "onDevice") local.push([speechKind, stt.localModel]);
	if (llm.route === "onDevice") local.push(["llm", llm.model]);
	if (local.some(([kind, id]) => !id || !machine.isModelKnown(kind, id))) return "unavailable";
	if (usesMakersCloud(config)) return "unavailable";
	if (local.some(([kind, id]) => !machine.isModelInstalled(kind, id))) return "needsDownload";
	for (const { provider, model, cloudMode } of hostedHalves(config)) {
		if (isOwnServer(provider)) continue; // its address says all
		if (!provider || !model) return "unavailable";
		if (cloudMode === "byok" && !machine.hasApiKey(provider)) return "needsKey";
	}
	return "ready";
}

/** It keeps its id when the catalogue gives the rung other models. */
export const tierToPreset = (tier: ResolvedModelTier): ModelPreset => ({
	id: tier.id,
	name: tier.name ?? "",
	nameKey: tier.nameKey,
	tagline: tier.tagline,
	taglineKey: tier.taglineKey,
	builtin: true,
	stt: readStt({
		route: "onDevice",
		localProvider: tier.sttKind === "parakeet" ? "nvidia" : "whisper",
		localModel: tier.sttModelId,
	}),
	llm: readLlm({ route: "onDevice", provider: "local", mode: "local", model: tier.llmModelId }),
});

/** The user's own come last, except where they replace one of the same id. What is stored may be of any shape. */
export function mergePresetLists(
	shipped: readonly ModelPreset[],
	own: readonly (Loose<ModelPreset> | null)[] = [],
): ModelPreset[] {
	const presets = new Map(shipped.map((preset) => [preset.id, preset]));
	for (const preset of own) {
		const id = text(preset?.id);
		if (!preset || !id) continue;
		presets.set(id, {
			id,
			name: text(preset.name),
			createdAt: text(preset.createdAt),
			builtin: false,
			stt: readStt(preset.stt ?? {}),
			llm: readLlm(preset.llm ?? {}),
		});
	}
	return [...presets.values()];
}

/** Readable, and free among the given ones. */
export function createPresetId(name: string, taken: readonly { id: string }[]): string {
	const ids = new Set(taken.map(({ id }) => id));
	const words = name
		.toLowerCase()
		.replace(/[^a-z\d]+/g, "-")
		.replace(/^-|-$/g, "");
	const base = words.slice(0, 40) || "preset";
	let id = base;
	for (let count = 2; ids.has(id); count++) id = `${base}-${count}`;
	return id;
}
