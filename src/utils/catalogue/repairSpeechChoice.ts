import { SPEECH_PROVIDERS } from "#config/providers.ts";
import type { TranscriptionProviderData } from "#models/builtInCatalogue.ts";
import { hasOwnAddress } from "./ownServer.ts";

/** What most servers call their speech model. */
export const USUAL_SPEECH_MODEL = "whisper-1";

interface SpeechChoice {
	provider: string;
	model: string;
}
export type SpeechProvider = Pick<TranscriptionProviderData, "id" | "baseUrl"> & { models: { id: string }[] };

/** The model with which a provider begins; none where it has none or nobody knows it. */
export const firstSpeechModel = (
	providers: readonly SpeechProvider[],
	provider: string,
): string | undefined =>
	provider === "custom" ? USUAL_SPEECH_MODEL : providers.find(({ id }) => id === provider)?.models[0]?.id;

/** What must be chosen anew, since the settings name nothing that is offered. */
export function repairSpeechChoice(
	chosen: SpeechChoice & { address: string },
	providers: readonly SpeechProvider[],
	allowed: readonly string[] = [],
): Partial<SpeechChoice> {
	const begin = (provider: string | undefined) =>
		provider ? { provider, model: firstSpeechModel(providers, provider) } : {};
	if (allowed.length > 0 && !allowed.includes(chosen.provider)) return begin(allowed[0]);
	if (SPEECH_PROVIDERS.some((id) => id === chosen.provider)) {
		const isOpen = chosen.provider !== "custom" && !chosen.model;
		return isOpen ? { model: firstSpeechModel(providers, chosen.provider) } : {};
	}
	const isOwn = hasOwnAddress(chosen.address) && !providers.some(({ baseUrl }) => baseUrl === chosen.address);
	return isOwn ? { provider: "custom" } : begin(providers[0]?.id);
}
