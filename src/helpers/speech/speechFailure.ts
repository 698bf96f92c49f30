import { i18nMain } from "#helpers/app/i18nMain.ts";
import {
	findSpeechFailure,
	NO_AUDIO_DETECTED,
	type SpeechFailureCode,
} from "#utils/speech/localSpeechFailures.ts";
import { describeReadiness } from "#utils/speech/speechReadiness.ts";
import type { SpeechHearer } from "#utils/speech/whoHears.ts";
import type { ReadinessWatch } from "./readinessWatch.ts";
import type { SpeechRoute } from "./recognise.ts";

/** One that people can do something about: a code for programs, and their own words. */
export class SpeechFailure extends Error {
	constructor(
		readonly code: SpeechFailureCode,
		message: string,
		cause: unknown,
	) {
		super(message, { cause });
	}
}
/** Of a file that was brought: what a converter says of it is for programs. */
export const fileFailure = (error: unknown): unknown =>
	findSpeechFailure("whisper", error) === "ffmpeg_error"
		? new SpeechFailure("ffmpeg_error", i18nMain.t("speech.conversionFailed"), error)
		: error;

export interface FailureNeeds {
	speechReadiness: Pick<ReadinessWatch, "look">;
}

/** An engine on this computer whose expected failures are told in words for people. */
export function explained(
	engine: "whisper" | "parakeet",
	{ speechReadiness }: FailureNeeds,
	route: SpeechRoute,
): SpeechRoute {
	const wordsFor = async (code: SpeechFailureCode, hearer: SpeechHearer): Promise<string> => {
		if (code === "no_audio_data") return NO_AUDIO_DETECTED; // windows know it by this text
		if (code === "ffmpeg_error") return i18nMain.t("speech.conversionFailed");
		if (code === "model_damaged") return i18nMain.t("speech.modelDamaged");
		if (code === "engine_crashed") return i18nMain.t("speech.engineCrashed");
		if (code === "engine_open") return i18nMain.t("speech.engineOpen");
		const words = describeReadiness(await speechReadiness.look(hearer), i18nMain.t);
		return words ? `${words.title}. ${words.description}` : i18nMain.t("speech.readyNow");
	};
	return async (audio, choice, work) => {
		try {
			return await route(audio, choice, work);
		} catch (error) {
			const code = findSpeechFailure(engine, error);
			throw code ? new SpeechFailure(code, await wordsFor(code, choice.hearer), error) : error;
		}
	};
}
