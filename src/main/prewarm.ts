/*
 * Starts the speech and language engines without waiting for them, so that a failing engine delays
 * or breaks nothing else. The kept settings decide what Whisper and Parakeet are told, and the
 * environment can name a language model to load.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { findLanguageModel } from "#helpers/speech/readinessWatch.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { engineOf, whoHears } from "#utils/speech/whoHears.ts";
import type { Managers } from "./managers.ts";

type Engines = Pick<
	Managers,
	| "databaseManager"
	| "whisperManager"
	| "whisperCudaManager"
	| "parakeetManager"
	| "modelManager"
	| "speechSettings"
	| "speechReadiness"
>;

/** Starts the engines that the next dictation will ask for, so that it doesn't wait for them. */
export function prewarmEngines(made: Engines, env: NodeJS.ProcessEnv = process.env): void {
	// Takes a promise that is already under way and gives it a handler, so that a rejection ends
	// in the debug log and not as an unhandled one. An error thrown before there is a promise
	// isn't caught here.
	const warm = (engine: string, starting: Promise<unknown>) => {
		starting.catch((error: unknown) => {
			debugLogger.debug(`${engine} (non-fatal)`, errorMessage(error));
		});
	};
	const { whisperManager, whisperCudaManager, parakeetManager, modelManager } = made;
	const hearer = whoHears(made.databaseManager.getKeptSettings());
	// Both engines get the same provider and model; a hearer that isn't local names no engine to
	// either.
	const localTranscriptionProvider = hearer.provider === "local" ? engineOf(hearer) : "";
	const whisper = whisperManager.initializeAtStartup({
		// What the first dictation will ask for: other settings would start the server again.
		...made.speechSettings.getWhisperVadOptionsForContext("dictation"),
		localTranscriptionProvider,
		whisperModel: hearer.model,
		useCuda: whisperCudaManager.isInUse(env),
	});
	warm("Whisper startup init error", whisper);
	const parakeet = parakeetManager.initializeAtStartup({
		localTranscriptionProvider,
		parakeetModel: hearer.model,
	});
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
	// A model named in the environment settles it without listing any; otherwise one downloaded
	// model is enough.
	const isUsed =
		findLanguageModel(env) || (await modelManager.getModelsWithStatus()).some((model) => model.isDownloaded);
	if (isUsed) await speechReadiness.lookForLanguage();
}
