/*
 * Adds speech recognition and language models to the recipe: Whisper, Parakeet and llama servers,
 * cloud speech, live streams, and the services that use them. The local servers share one process
 * id file, and each is registered with a way to end it and with what a wipe removes. Speech in
 * force links settings and streams: when it changes, streams no longer listened to are closed.
 * Later steps also reach back, setting callbacks and links on parts made before them, so their
 * order matters.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { removeFolder } from "#helpers/app/running.ts";
import { AutoBrewRunner } from "#helpers/brews/autoBrewRunner.ts";
import { ModelManager } from "#helpers/catalogue/modelManager.ts";
import { SpokenRecordings } from "#helpers/dictation/spokenRecordings.ts";
import { LlamaCppInstaller } from "#helpers/reasoning/llamaCppInstaller.ts";
import { LlamaServerManager } from "#helpers/reasoning/llamaServer.ts";
import { LlamaVulkanManager } from "#helpers/reasoning/llamaVulkanManager.ts";
import { LocalReasoningService } from "#helpers/reasoning/localReasoningService.ts";
import { CloudSpeech } from "#helpers/speech/cloud/cloudSpeech.ts";
import { DictationPreview } from "#helpers/speech/dictationPreview.ts";
import { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { getModelsDirForService } from "#helpers/speech/modelFiles.ts";
import { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import { ReadinessWatch } from "#helpers/speech/readinessWatch.ts";
import { createRecognise } from "#helpers/speech/recognise.ts";
import { SpeechInForce } from "#helpers/speech/speechInForce.ts";
import { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import { createDictationStreams } from "#helpers/speech/streaming/dictationStreams.ts";
import { WhisperCudaManager } from "#helpers/speech/whisperCudaManager.ts";
import { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { Retranscription } from "#helpers/transcript/retranscription.ts";
import { noteManagers } from "./noteManagers.ts";

/** What hears and what reads, here or elsewhere. */
export const engineManagers = noteManagers
	.add("sidecarPidFile", (_, { shell }) => new SidecarPidFile(shell.app.dataPath))
	.add("ffmpeg", (_, { shell }) => new FFmpegUtils(shell.app))
	.add(
		"spokenRecordings",
		(made, { shell }) => new SpokenRecordings({ ...made, dataPath: shell.app.dataPath }),
	)
	.add("whisperManager", ({ ffmpeg, sidecarPidFile: pidFile, ...made }, { shell, running }) => {
		// A function rather than a list, so the catalogue is asked at each call and later changes
		// to it are seen.
		const getWhisperModels = () => made.localModelCatalog.getWhisperModels();
		// The process id file goes in under a shorter name, which is why it is taken out of the
		// made parts first.
		const whisper = new WhisperManager({ ...made, app: shell.app, ffmpeg, pidFile, getWhisperModels });
		// The manager knows nothing of the pages; its server's event is passed on to the windows
		// from here.
		whisper.serverManager.on("cuda-fallback", () =>
			made.broadcasting.broadcastToWindows("cuda-fallback-notification"),
		);
		// At the end the whole manager is disposed of, while a wipe merely stops the server. That
		// step stands before the folder's removal, so that no running server still has the models
		// open.
		return running.own(whisper, {
			stopServer: ["whisper", () => whisper.dispose()],
			wipe: {
				"Whisper stop": () => whisper.stopServer(),
				"Whisper models": () => removeFolder(getModelsDirForService("whisper")),
			},
		});
	})
	.add(
		"whisperCudaManager",
		(made, { shell }) => new WhisperCudaManager({ ...made, dataPath: shell.app.dataPath }),
	)
	.add("parakeetManager", ({ sidecarPidFile: pidFile, ...made }, { shell, running }) => {
		// Read from the catalogue at each call, as for Whisper.
		const getParakeetModels = () => made.localModelCatalog.getParakeetModels();
		const parakeet = new ParakeetManager({ ...made, app: shell.app, pidFile, getParakeetModels });
		// As for Whisper, the server stops before its models are removed.
		return running.own(parakeet, {
			stopServer: ["parakeet", () => parakeet.dispose()],
			wipe: {
				"Parakeet stop": () => parakeet.stopServer(),
				"Parakeet models": () => removeFolder(getModelsDirForService("parakeet")),
			},
		});
	})
	.add("modelManager", ({ sidecarPidFile: pidFile, ...made }, { shell, running }) => {
		// Made apart from the model manager because the end of the application disposes of it
		// directly. The Vulkan manager further down takes this same server from the model manager,
		// so both act on one.
		const serverManager = new LlamaServerManager({ app: shell.app, pidFile, log: debugLogger });
		return running.own(new ModelManager({ ...made, serverManager }), {
			stopServer: ["llama", () => serverManager.dispose()],
			wipe: {
				Downloads: () => made.downloadRegistry.cancelAll(), // before any folder that they write to goes
				"LLM models": async (models) => {
					// Awaited before the deletion, since the server may still be using a model
					// file.
					await models.stopServer();
					await models.deleteAllModels();
				},
			},
		});
	})
	.add("speechSettings", ({ databaseManager }) => new SpeechSettings(databaseManager))
	.add("speechReadiness", (made, { shell, running }) =>
		running.own(new ReadinessWatch({ ...made, ...made.broadcasting, app: shell.app }), {
			stop: (readiness) => readiness.stop(),
		}),
	)
	.add("cloudSpeech", (made, { shell }) => new CloudSpeech({ ...made, app: shell.app }))
	.add("recognise", (made) => createRecognise(made))
	.add("speechInForce", (made) => new SpeechInForce(made))
	.add("dictationStreams", (made, { running }) =>
		running.own(createDictationStreams(made), {
			// One stream for each service, and each is closed, whether or not it is the one in
			// use.
			stop: (streams) => {
				for (const stream of Object.values(streams)) stream.close();
			},
		}),
	)
	.join(({ dictationStreams, speechInForce }) => {
		// Streams are keyed by service, and the same key is what isListening is asked with. If two
		// streams exist and only the second service is still listened to, the first is closed and
		// the second goes on undisturbed. This makes no part of its own, hence join and not add.
		speechInForce.onChange(() => {
			for (const [service, stream] of Object.entries(dictationStreams))
				if (!speechInForce.isListening(service)) stream.close();
		});
	})
	.add("dictationPreview", (made) => new DictationPreview(made))
	.add("retranscription", (made, { running }) => {
		// Takes the place of the recognise part made above: it stands after the spread, and the
		// later property wins. Putting it before the spread would silently bring the other one
		// back.
		const { recognise } = made.speechInForce;
		const broadcast = made.broadcasting.broadcastToWindows;
		return running.own(new Retranscription({ ...made, recognise, broadcast }), {
			// Ends the queue, not just the job that is running.
			stop: ({ queue }) => queue.end(),
		});
	})

	.add("localReasoning", (made) => new LocalReasoningService(made))
	.add("autoBrewRunner", (made, { shell, running }) => {
		const runner = new AutoBrewRunner({ ...made, ...made.broadcasting, app: shell.app });
		// The note changes exist before the runner, so they receive it here.
		made.noteChanges.autoBrewRunner = runner;
		// Once a language model is ready, the runner makes up for what had to wait. This is a
		// single property, not an event: another assignment would replace this one.
		made.speechReadiness.onLanguageReady = () => runner.makeUp();
		return running.own(runner, { stop: () => runner.stop() });
	})
	.add(
		"llamaVulkan",
		({ downloadRegistry, modelManager: { serverManager } }, { shell }) =>
			new LlamaVulkanManager({ dataPath: shell.app.dataPath, downloadRegistry, serverManager }),
	)
	.add("llamaCppInstaller", (_, { shell }) => new LlamaCppInstaller(shell.app.dataPath));
