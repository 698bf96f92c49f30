import { rmSync } from "node:fs";
import { join } from "node:path";
import { LOCAL_MCP_SERVER_ENABLED } from "#config/productFeatures.ts";
import { BundleMigration } from "#helpers/app/bundleMigration.ts";
import { readBuildSettings } from "#helpers/app/configuration/buildSettings.ts";
import { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { SecretFile } from "#helpers/app/configuration/secretFile.ts";
import { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { GpuDetection } from "#helpers/app/gpuDetection.ts";
import { changeLanguage, findTextsIn } from "#helpers/app/i18nMain.ts";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { openSystemSettings } from "#helpers/app/systemSettings.ts";
import { AutoBrewRunner } from "#helpers/brews/autoBrewRunner.ts";
import { CatalogueSync } from "#helpers/catalogue/catalogueSync.ts";
import { CloudModelCatalog } from "#helpers/catalogue/cloudModelCatalog.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { LocalModelCatalog } from "#helpers/catalogue/localModelCatalog.ts";
import { MachineProfiler } from "#helpers/catalogue/machineProfiler.ts";
import { ModelContext } from "#helpers/catalogue/modelContext.ts";
import { ModelManager } from "#helpers/catalogue/modelManager.ts";
import { LocalMcpServer } from "#helpers/chat/localMcpServer.ts";
import { McpServerKey } from "#helpers/chat/mcpServerKey.ts";
import { SearchThread, searchProgram } from "#helpers/chat/searchThread.ts";
import { VectorIndex } from "#helpers/chat/semantic/vectorIndex.ts";
import { CliBridge } from "#helpers/cli/cliBridge.ts";
import { SpokenRecordings } from "#helpers/dictation/spokenRecordings.ts";
import { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { GlobeKeyManager } from "#helpers/hotkeys/listeners/globeKeyManager.ts";
import { LinuxKeyManager } from "#helpers/hotkeys/listeners/linuxKeyManager.ts";
import { WindowsKeyManager } from "#helpers/hotkeys/listeners/windowsKeyManager.ts";
import { createSlotActions } from "#helpers/hotkeys/slotActions.ts";
import { ClipboardManager } from "#helpers/insertion/clipboardManager.ts";
import { CorrectionLearning } from "#helpers/insertion/correctionLearning.ts";
import { MediaPlayer } from "#helpers/insertion/media/mediaPlayer.ts";
import { PasteTarget } from "#helpers/insertion/pasteTarget.ts";
import { TextEditMonitor } from "#helpers/insertion/textEditMonitor.ts";
import { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import { IntegrationCredentials } from "#helpers/integrations/integrationCredentials.ts";
import { SlackAdapter } from "#helpers/integrations/slackAdapter.ts";
import { SlackOAuth } from "#helpers/integrations/slackOAuth.ts";
import { pushDictationTarget, selectMicrophone } from "#helpers/ipc/app/settingFanoutHandlers.ts";
import { IPCHandlers } from "#helpers/ipc/ipcHandlers.ts";
import { AudioTapManager } from "#helpers/meetings/capture/audioTapManager.ts";
import { BatchRecordingManager } from "#helpers/meetings/capture/batchRecordingManager.ts";
import { LinuxPortalAudioManager } from "#helpers/meetings/capture/linuxPortalAudioManager.ts";
import { PageRecordings } from "#helpers/meetings/capture/pageRecordings.ts";
import { RecordingRows } from "#helpers/meetings/capture/recordingRows.ts";
import { KeptSessions } from "#helpers/meetings/capture/recoverSessions.ts";
import { RunningRecordings } from "#helpers/meetings/capture/runningRecordings.ts";
import { SharedSystemAudio } from "#helpers/meetings/capture/systemAudio.ts";
import { SystemAudioPlan } from "#helpers/meetings/capture/systemAudioPlan.ts";
import { RecordingTranscription } from "#helpers/meetings/capture/transcribeRecording.ts";
import { createWithoutEcho } from "#helpers/meetings/capture/withoutEcho.ts";
import { AudioActivityDetector } from "#helpers/meetings/detection/audioActivityDetector.ts";
import { MeetingDetectionEngine } from "#helpers/meetings/detection/meetingDetectionEngine.ts";
import { LiveCallTranscriber } from "#helpers/meetings/live/liveCallTranscriber.ts";
import { MeetingAecManager } from "#helpers/meetings/meetingAecManager.ts";
import { MeetingTranscription } from "#helpers/meetings/streaming/meetingTranscription.ts";
import { DeletedNotes } from "#helpers/notes/deletedNotes.ts";
import { FolderChanges } from "#helpers/notes/folderChanges.ts";
import { NoteChanges } from "#helpers/notes/noteChanges.ts";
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
import { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import { createGoogleCalendarTokenStore } from "#helpers/store/calendar/googleCalendarTokenStore.ts";
import { DatabaseManager, databaseFileName } from "#helpers/store/databaseManager.ts";
import { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import { mendRunningStore } from "#helpers/store/rescue/askForRescue.ts";
import { removeDamaged } from "#helpers/store/rescue/rescueStore.ts";
import { startAudioCleanup } from "#helpers/store/startAudioCleanup.ts";
import { createOneOnOneLabels } from "#helpers/transcript/oneOnOne.ts";
import { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import { Retranscription } from "#helpers/transcript/retranscription.ts";
import { createBroadcasting } from "#helpers/windows/broadcast.ts";
import { installAppMenu } from "#helpers/windows/menus/appMenu.ts";
import { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import { UpdateManager } from "#helpers/windows/updates/updateManager.ts";
import { WindowManager } from "#helpers/windows/windowManager.ts";
import type { DownloadJob } from "#types/downloads.ts";
import { isSessionLive } from "#utils/account/authTokenLiveness.ts";
import { getLinuxSessionInfo } from "#utils/insertion/linuxSession.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { type MadeBy, Recipe } from "./recipe.ts";
import { startAgain } from "./singleInstance.ts";

const remove = (...path: string[]) => rmSync(join(...path), { recursive: true, force: true });

/**
 * What the application consists of, made in this order before the first window exists. Each part stands here once, with
 * its end. Only what must happen before another part is made happens here; the rest of the start is `startApp`.
 */
export const managers = new Recipe()
	.add("secretCrypto", (_, { shell, running }) =>
		running.own(new SecretCrypto(shell.keychain, shell.app.dataPath), {
			wipe: { "Secure keys": () => remove(shell.app.dataPath, "secure-keys") },
		}),
	)
	.add("tokenStore", ({ secretCrypto }, { shell, running }) =>
		running.own(new TokenStore(shell.app.dataPath, secretCrypto), {
			wipe: { "Account token": (token) => token.clear() },
		}),
	)
	.add("accountSession", ({ secretCrypto }, { shell, running }) =>
		running.own(new SecretFile(join(shell.app.dataPath, "account-session.bin"), secretCrypto), {
			wipe: { "Account session": (session) => session.clear() },
		}),
	)
	.add(
		"integrationCredentials",
		({ secretCrypto }, { shell }) => new IntegrationCredentials(shell.app.dataPath, secretCrypto),
	)
	/** Where a browser returns to after a sign-in; a run from the sources finds another way before its first window. */
	.add("signInReturn", (_, { protocol }) => ({ url: `${protocol}://auth/callback` }))
	.add("environmentManager", ({ secretCrypto }, { shell, running }) =>
		running.own(new EnvironmentManager(shell.app, secretCrypto), {
			// Plain settings are in the environment at once, and in the file only after a while.
			stop: (environment) => environment.saveAllKeysToEnvFile(),
			wipe: { "Env file": (environment) => environment.forgetEverything() },
		}),
	)
	.join(({ environmentManager }, { shell }) => {
		findTextsIn(shell.app);
		process.env.UI_LANGUAGE = changeLanguage(environmentManager.getUiLanguage());
		debugLogger.refreshLogLevel(); // the configuration files may name another one
	})

	.add("hotkeyManager", (made, { shell, running }) =>
		running.own(new HotkeyManager({ ...shell, ...made }), {
			stopServer: ["hotkeys", (hotkeys) => hotkeys.unregisterAll()], // some desktops keep them otherwise
		}),
	)
	.add("runningRecordings", (_, { shell }) => new RunningRecordings(shell.windows))
	.add(
		"windowManager",
		({ hotkeyManager, runningRecordings }, { shell, links }) =>
			new WindowManager({
				shell,
				hotkeyManager,
				runningRecordings,
				installAppMenu: ({ windowManager }) => installAppMenu({ shell, windowManager }),
				flushPendingSupabaseCallback: () => links.flushPendingSupabaseCallback(),
			}),
	)
	.add("broadcasting", (_, { shell }) => createBroadcasting(shell.windows))
	.add("databaseManager", ({ secretCrypto, windowManager }, { shell, running }) => {
		const file = join(shell.app.dataPath, databaseFileName(process.env.NODE_ENV === "development"));
		const calendarTokens = createGoogleCalendarTokenStore(shell.app.dataPath, secretCrypto);
		const mend = () =>
			mendRunningStore(shell.dialogs, file, () => {
				const rescued = store.rescue();
				windowManager.controlPanelWindow?.page.reload(); // it shows rows that may be gone
				return rescued;
			});
		const onDamage = () => inBackground(debugLogger, "Mending the store", mend);
		const store: DatabaseManager = new DatabaseManager({ file, log: debugLogger, calendarTokens, onDamage });
		return running.own(store, {
			wipe: {
				"DB close": (store) => store.db?.close(),
				"DB file": () => {
					for (const ending of ["", "-wal", "-shm"]) rmSync(file + ending, { force: true });
					removeDamaged(file);
				},
				"DB open": (store) => store.initDatabase(),
			},
		});
	})
	.add("localModelCatalog", (made) => new LocalModelCatalog(made.databaseManager, debugLogger))
	.add("cloudModelCatalog", (made) => new CloudModelCatalog(made.databaseManager, debugLogger))
	.add("gpus", (_, { shell }) => new GpuDetection(shell.app))
	.add("machineProfiler", ({ gpus }) => new MachineProfiler({ gpus, log: debugLogger }))
	.add("modelContext", (made) => new ModelContext(made))
	.add("catalogueSync", (made) => new CatalogueSync({ ...made, ...made.broadcasting, log: debugLogger }))
	.add("clipboardManager", (_, { shell }) => new ClipboardManager({ shell, app: shell.app }))
	.add("pasteTarget", ({ clipboardManager, windowManager }) => {
		const target = new PasteTarget(clipboardManager, windowManager);
		windowManager.pasteTarget = target;
		return target;
	})
	.add("trayManager", (made, { shell }) => {
		const hub = {
			...shell,
			...made,
			get trayManager() {
				return tray;
			},
		};
		const tray: TrayManager = new TrayManager({
			shell,
			...made,
			selectDictationNote: (noteId) => pushDictationTarget(hub, noteId),
			selectMicrophone: (choice) => selectMicrophone(hub, choice),
		});
		made.windowManager.hasTrayIcon = () => tray.hasIcon();
		return tray;
	})
	.add("appNotifier", (made, { shell }) => new AppNotifier({ ...shell, ...made }))

	.add("audioStorageManager", (made, { shell, running }) => {
		const { dataPath } = shell.app;
		const audio = new AudioStorageManager(dataPath);
		const wipe = () => {
			audio.deleteAllAudio();
			for (const folder of ["note-audio", "meeting-audio"]) remove(dataPath, folder);
			audio.assertEmpty(); // last: what resists must not save the rest
		};
		return running.own(audio, { wipe: { "Audio delete": wipe } });
	})
	.add("noteFiles", ({ databaseManager, windowManager }, { shell, running }) => {
		const tellFailure = (path: string) => windowManager.sendToControlPanel("note-files-failed", { path });
		return running.own(new NoteFiles({ databaseManager, dataPath: shell.app.dataPath, tellFailure }), {
			wipe: { "Note files": (files) => files.deleteOwnFolder() },
		});
	})
	.add("searchThread", ({ databaseManager }, { shell, running }) => {
		const stop = (search: SearchThread) => search.stop();
		const search = new SearchThread(databaseManager, searchProgram(shell.app));
		return running.own(search, { stop, wipe: { "Search stop": stop } });
	})
	.add("downloadRegistry", ({ broadcasting, windowManager }, { running }) => {
		const tell = (job: DownloadJob) => broadcasting.broadcastToWindows("download-job-updated", job);
		const registry = new DownloadRegistry(tell);
		windowManager.isDownloading = () => registry.list().length > 0;
		return running.own(registry, { stop: (downloads) => downloads.cancelAll() });
	})
	/** Not ready until somebody starts it, which nothing does yet. */
	.add("vectorIndex", () => new VectorIndex(debugLogger))
	.add("noteChanges", (made) => new NoteChanges({ ...made, ...made.broadcasting }))
	.add("labelOneOnOne", (made) => createOneOnOneLabels(made))
	.add("recordingChanges", (made, { running }) => {
		const changes = new RecordingChanges({ ...made, ...made.broadcasting });
		return running.own(changes, { stop: startAudioCleanup(changes, made.databaseManager) });
	})
	.add("deletedNotes", (made) => new DeletedNotes(made))
	.add("folderChanges", (made) => new FolderChanges(made))

	.add("sidecarPidFile", (_, { shell }) => new SidecarPidFile(shell.app.dataPath))
	.add("ffmpeg", (_, { shell }) => new FFmpegUtils(shell.app))
	.add(
		"spokenRecordings",
		(made, { shell }) => new SpokenRecordings({ ...made, dataPath: shell.app.dataPath }),
	)
	.add("whisperManager", ({ ffmpeg, sidecarPidFile: pidFile, ...made }, { shell, running }) => {
		const getWhisperModels = () => made.localModelCatalog.getWhisperModels();
		const whisper = new WhisperManager({ ...made, app: shell.app, ffmpeg, pidFile, getWhisperModels });
		whisper.serverManager.on("cuda-fallback", () =>
			made.broadcasting.broadcastToWindows("cuda-fallback-notification"),
		);
		return running.own(whisper, {
			stopServer: ["whisper", () => whisper.dispose()],
			wipe: {
				"Whisper stop": () => whisper.stopServer(),
				"Whisper models": () => remove(getModelsDirForService("whisper")),
			},
		});
	})
	.add(
		"whisperCudaManager",
		(made, { shell }) => new WhisperCudaManager({ ...made, dataPath: shell.app.dataPath }),
	)
	.add("parakeetManager", ({ sidecarPidFile: pidFile, ...made }, { shell, running }) => {
		const getParakeetModels = () => made.localModelCatalog.getParakeetModels();
		const parakeet = new ParakeetManager({ ...made, app: shell.app, pidFile, getParakeetModels });
		return running.own(parakeet, {
			stopServer: ["parakeet", () => parakeet.dispose()],
			wipe: {
				"Parakeet stop": () => parakeet.stopServer(),
				"Parakeet models": () => remove(getModelsDirForService("parakeet")),
			},
		});
	})
	.add("modelManager", ({ sidecarPidFile: pidFile, ...made }, { shell, running }) => {
		const serverManager = new LlamaServerManager({ app: shell.app, pidFile, log: debugLogger });
		return running.own(new ModelManager({ ...made, serverManager }), {
			stopServer: ["llama", () => serverManager.dispose()],
			wipe: {
				Downloads: () => made.downloadRegistry.cancelAll(), // before any folder that they write to goes
				"LLM models": async (models) => {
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
			stop: (streams) => {
				for (const stream of Object.values(streams)) stream.close();
			},
		}),
	)
	.join(({ dictationStreams, speechInForce }) => {
		speechInForce.onChange(() => {
			for (const [service, stream] of Object.entries(dictationStreams))
				if (!speechInForce.isListening(service)) stream.close();
		});
	})
	.add("dictationPreview", (made) => new DictationPreview(made))
	.add("retranscription", (made, { running }) => {
		const { recognise } = made.speechInForce;
		const broadcast = made.broadcasting.broadcastToWindows;
		return running.own(new Retranscription({ ...made, recognise, broadcast }), {
			stop: ({ queue }) => queue.end(),
		});
	})

	.add("localReasoning", (made) => new LocalReasoningService(made))
	.add("autoBrewRunner", (made, { shell, running }) => {
		const runner = new AutoBrewRunner({ ...made, ...made.broadcasting, app: shell.app });
		made.noteChanges.autoBrewRunner = runner;
		made.speechReadiness.onLanguageReady = () => runner.makeUp();
		return running.own(runner, { stop: () => runner.stop() });
	})
	.add(
		"llamaVulkan",
		({ downloadRegistry, modelManager: { serverManager } }, { shell }) =>
			new LlamaVulkanManager({ dataPath: shell.app.dataPath, downloadRegistry, serverManager }),
	)
	.add("llamaCppInstaller", (_, { shell }) => new LlamaCppInstaller(shell.app.dataPath))

	.add("googleCalendarManager", (made, { shell, running }) =>
		running.own(new GoogleCalendarManager({ ...made, ...made.broadcasting, ...shell.system }), {
			stop: (calendar) => calendar.stop(),
			wipe: {
				"GCal stop": (calendar) => calendar.stop(),
				"GCal revoke": (calendar) => calendar.revokeAllTokens(),
			},
		}),
	)
	.add("slackOAuth", () => new SlackOAuth(debugLogger))
	.add(
		"pushAdapters",
		() => new Map([["slack", new SlackAdapter({ ...readBuildSettings(process.env), log: debugLogger })]]),
	)
	.add("meetingDetectionEngine", (made, { shell, running }) => {
		const isSignedIn = () => made.tokenStore.isSignedIn() || isSessionLive(made.accountSession.get());
		const audioActivityDetector = new AudioActivityDetector({ app: shell.app, isSignedIn });
		const { dialogs } = shell;
		const detection = new MeetingDetectionEngine({
			...made,
			...made.broadcasting,
			audioActivityDetector,
			dialogs,
		});
		made.windowManager.meetingDetectionEngine = detection;
		made.googleCalendarManager.setMeetingPromptHandler((event, mode) => {
			if (mode !== "auto") detection.promptForCalendarMeeting(event);
			else inBackground(debugLogger, "A meeting's recording", detection.autoStartCalendarMeeting(event));
		});
		return running.own(detection, { stop: () => detection.stop() });
	})
	.add("linuxPortalAudioManager", (_, { shell }) => new LinuxPortalAudioManager(shell))
	.add("audioTapManager", (_, { shell }) => new AudioTapManager(shell))
	.add("systemAudioPlan", (made, { shell }) => {
		const openSettings = () => openSystemSettings("systemAudio", shell.system);
		return new SystemAudioPlan({ ...made, openSettings });
	})
	.add("meetingAecManager", (_, { shell, running }) =>
		running.own(new MeetingAecManager(shell.app), { stop: (canceller) => canceller.stop() }),
	)

	.add("withoutEcho", ({ meetingAecManager }) =>
		createWithoutEcho({ findProgram: () => meetingAecManager.resolveBinary() }),
	)
	.add("batchRecordings", (_, { shell }) => new BatchRecordingManager({ dataPath: shell.app.dataPath }))
	.add("recordingRows", (made) => new RecordingRows(made))
	.add(
		"recordingTranscription",
		(made) =>
			new RecordingTranscription({
				...made,
				recognise: made.speechInForce.recognise,
				files: made.batchRecordings.files,
				rows: made.recordingRows,
				queue: made.retranscription.queue,
			}),
	)
	.add("keptSessions", (made) => new KeptSessions(made))
	.add("systemAudio", ({ audioTapManager, linuxPortalAudioManager }, { running }) =>
		running.own(
			new SharedSystemAudio(audioTapManager.isSupported() ? audioTapManager : linuxPortalAudioManager),
			{
				stopServer: ["system audio", (audio) => audio.end()],
			},
		),
	)
	.add("liveCallTranscriber", (made) => {
		const { recognise } = made.speechInForce;
		return new LiveCallTranscriber({ ...made, ...made.broadcasting, recognise });
	})
	.add("pageRecordings", (made, { running }) =>
		running.own(new PageRecordings(made), {
			stop: (recordings) => recordings.end(),
			stopServer: ["recordings", (recordings) => recordings.closeFiles()],
		}),
	)
	.add("meetingTranscription", (made, { shell }) => {
		const createCanceller = () => new MeetingAecManager(shell.app);
		return new MeetingTranscription({ ...made, createCanceller });
	})

	.add("updateManager", ({ windowManager, trayManager }, { shell, running }) =>
		running.own(
			new UpdateManager({
				app: shell.app,
				windowManager,
				updateTrayMenu: () => trayManager.updateTrayMenu(),
			}),
			{ stop: (updates) => updates.cleanup() },
		),
	)
	.add("textEditMonitor", ({ windowManager }, { shell, running }) => {
		const monitor = new TextEditMonitor(shell.app);
		windowManager.textEditMonitor = monitor;
		return running.own(monitor, { stop: () => monitor.stopMonitoring() });
	})
	.add("correctionLearning", (made, { running }) =>
		running.own(new CorrectionLearning({ ...made, ...made.broadcasting }), {
			stop: (learning) => learning.stop(),
		}),
	)
	.add("mediaPlayer", (_, { shell }) => new MediaPlayer(shell.app))
	.add("globeKeyManager", (_, { shell, running }) =>
		running.own(new GlobeKeyManager(shell.app), { stop: (keys) => keys.stop() }),
	)
	.add("windowsKeyManager", (_, { shell, running }) =>
		running.own(new WindowsKeyManager(shell.app), { stop: (keys) => keys.stop() }),
	)
	.add("linuxKeyManager", (_, { shell, running }) =>
		running.own(new LinuxKeyManager(shell.app), { stop: (keys) => keys.stop() }),
	)
	.add("slotActions", ({ hotkeyManager, windowManager, meetingDetectionEngine, runningRecordings }) => {
		const isStop = (slot: string) => slot === "record" && runningRecordings.findConversation() !== undefined;
		const isLocked = (slot: string) => windowManager.isForceUpdateLocked() && !isStop(slot);
		return createSlotActions(hotkeyManager, isLocked, {
			agent: () => inBackground(debugLogger, "The chat pop-out", windowManager.toggleChatPopout()),
			meeting: () =>
				inBackground(debugLogger, "The meeting hotkey", meetingDetectionEngine.startManualMeeting()),
			record: () => {
				const running = runningRecordings.findConversation();
				if (running) runningRecordings.stop(running.id);
				else inBackground(debugLogger, "The recording hotkey", windowManager.queueNoteRecordingToggle());
			},
		});
	})
	.add("bundleMigration", (_, { shell }) => new BundleMigration(shell.app.dataPath))

	.add("mcpServerKey", ({ integrationCredentials }) => new McpServerKey(integrationCredentials))
	.add("localMcpServer", (made, { shell, running }) => {
		if (!LOCAL_MCP_SERVER_ENABLED) return null;
		const stop = (server: LocalMcpServer) => server.stop();
		return running.own(new LocalMcpServer(made, shell.app.version), { stop, wipe: { "MCP stop": stop } });
	})

	.add(
		"ipcHandlers",
		(made, { shell, running, protocol, isProtocolRegistered }) =>
			new IPCHandlers({
				...shell,
				...made,
				...made.broadcasting,
				running,
				activeRecordingNoteIds: made.pageRecordings.activeNoteIds,
				oauthProtocolRegistered: isProtocolRegistered,
				oauthProtocol: protocol,
				getOAuthRedirectUrl: () => made.signInReturn.url,
				startAgain: () => startAgain(shell.app),
				getSystemAudioAccess: made.systemAudioPlan.getSystemAudioAccess,
				linuxSession: getLinuxSessionInfo(process.env),
			}),
	)
	.add("cliBridge", (made, { running }) =>
		running.own(new CliBridge(made), { stop: (bridge) => bridge.stop() }),
	);
export type Managers = MadeBy<typeof managers>;
