import { debugLogger } from "#helpers/app/debugLogger.ts";
import { findLanguageModel } from "#helpers/speech/readinessWatch.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Managers } from "./managers.ts";

type Engines = Pick<
	Managers,
	| "whisperManager"
	| "whisperCudaManager"
	| "parakeetManager"
	| "modelManager"
	| "speechSettings"
	| "speechReadiness"
>;

/** Starts the engines that the next dictation will ask for, so that it doesn't wait for them. */
export function prewarmEngines(made: Engines, env: NodeJS.ProcessEnv = process.env): void {
	const warm = (engine: string, starting: Promise<unknown>) => {
		starting.catch((error: unknown) => {
			debugLogger.debug(`${engine} (non-fatal)`, errorMessage(error));
		});
	};
	const { whisperManager, whisperCudaManager, parakeetManager, modelManager } = made;
	const localTranscriptionProvider = env.LOCAL_TRANSCRIPTION_PROVIDER ?? "";
	const whisper = whisperManager.initializeAtStartup({
		// What the first dictation will ask for: other settings would start the server again.
		...made.speechSettings.getWhisperVadOptionsForContext("dictation"),
		localTranscriptionProvider,
		...(env.LOCAL_WHISPER_MODEL && { whisperModel: env.LOCAL_WHISPER_MODEL }),
		useCuda: whisperCudaManager.isInUse(env),
	});
	warm("Whisper startup init error", whisper);
	const parakeetModel = env.PARAKEET_MODEL ?? "";
	const parakeet = parakeetManager.initializeAtStartup({ localTranscriptionProvider, parakeetModel });
	warm("Parakeet startup init error", parakeet);

	const languageModel = findLanguageModel(env);
	if (languageModel) warm("llama-server pre-warm error", modelManager.prewarmServer(languageModel));
	warm("Language engine error", prepareLanguageEngine(made, env));
}

/** Only for those who have a model for it. */
async function prepareLanguageEngine(
	{ modelManager, speechReadiness }: Pick<Engines, "modelManager" | "speechReadiness">,
	env: NodeJS.ProcessEnv,
): Promise<void> {
	const isUsed =
		findLanguageModel(env) || (await modelManager.getModelsWithStatus()).some((model) => model.isDownloaded);
	if (isUsed) await speechReadiness.lookForLanguage();
}
