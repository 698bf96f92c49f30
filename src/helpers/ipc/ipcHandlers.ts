import { randomUUID } from "node:crypto";
import { type BridgeEvents, contract } from "#bridge/appBridge.ts";
import type { FromPage, Row } from "#bridge/define.ts";
import { BundleMigration } from "#helpers/app/bundleMigration.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import type { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { resetEverything } from "#helpers/app/fullReset.ts";
import { GpuDetection } from "#helpers/app/gpuDetection.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import type { ModelManager } from "#helpers/catalogue/modelManager.ts";
import type { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import type { LinuxKeyManager } from "#helpers/hotkeys/listeners/linuxKeyManager.ts";
import type { SlotActions } from "#helpers/hotkeys/slotActions.ts";
import type { ClipboardManager } from "#helpers/insertion/clipboardManager.ts";
import type { TextEditMonitor } from "#helpers/insertion/textEditMonitor.ts";
import type { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import type { MeetingDetectionEngine } from "#helpers/meetings/meetingDetectionEngine.ts";
import { NoteChanges } from "#helpers/notes/noteChanges.ts";
import { DictationPreview } from "#helpers/speech/dictationPreview.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import type { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import { startAudioCleanup } from "#helpers/store/startAudioCleanup.ts";
import { Retranscription } from "#helpers/transcript/retranscription.ts";
import type { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import type { EventValue } from "#helpers/windows/sendEvent.ts";
import type { UpdateManager } from "#helpers/windows/updates/updateManager.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { RequestHandler, Shell } from "#types/shell.ts";
import { DEFAULT_LIVE_TRANSCRIPT_INTERVAL_SECONDS } from "#utils/settings/clampLiveTranscriptInterval.ts";
import { appHandlers } from "./appHandlers.ts";
import { autoStartHandlers } from "./autoStartHandlers.ts";
import { brewsHandlers } from "./brewsHandlers.ts";
import type { Broadcasting } from "./broadcast.ts";
import { calendarHandlers } from "./calendarHandlers.ts";
import { chatPopoutHandlers } from "./chatPopoutHandlers.ts";
import { contactsHandlers } from "./contactsHandlers.ts";
import { conversationsHandlers } from "./conversationsHandlers.ts";
import { diagnosticsHandlers } from "./diagnosticsHandlers.ts";
import { dictationHandlers } from "./dictationHandlers.ts";
import { dictationPreviewHandlers } from "./dictationPreviewHandlers.ts";
import { dictionaryHandlers } from "./dictionaryHandlers.ts";
import { enginesHandlers, modelsFolderHandlers } from "./enginesHandlers.ts";
import { foldersHandlers } from "./foldersHandlers.ts";
import { healthHandlers } from "./healthHandlers.ts";
import { dictationKeyHandlers, hotkeysHandlers } from "./hotkeysHandlers.ts";
import { keysHandlers } from "./keysHandlers.ts";
import { meetingSettingsHandlers } from "./meetingSettingsHandlers.ts";
import { gpuHandlers, modelsHandlers } from "./modelsHandlers.ts";
import { noteExportHandlers } from "./noteExportHandlers.ts";
import { notesHandlers } from "./notesHandlers.ts";
import { noticeWindowsHandlers } from "./noticeWindowsHandlers.ts";
import { notificationsHandlers } from "./notificationsHandlers.ts";
import { recordedAudioHandlers } from "./recordedAudioHandlers.ts";
import { sessionHandlers } from "./sessionHandlers.ts";
import { settingFanoutHandlers } from "./settingFanoutHandlers.ts";
import { smallWindowsHandlers } from "./smallWindowsHandlers.ts";
import { speechSettingsHandlers } from "./speechSettingsHandlers.ts";
import { transcriptionGroupsHandlers } from "./transcriptionGroupsHandlers.ts";
import { transcriptionJobsHandlers } from "./transcriptionJobsHandlers.ts";
import { transcriptionsHandlers } from "./transcriptionsHandlers.ts";
import { updateNoticeHandlers, updatesHandlers } from "./updatesHandlers.ts";
import { overlayHandlers, windowsHandlers } from "./windowsHandlers.ts";

/** Everything that handlers work with, under the name that they know it by. */
export interface HubParts extends Shell {
	environmentManager: EnvironmentManager;
	secretCrypto: SecretCrypto;
	tokenStore: TokenStore;
	databaseManager: DatabaseManager;
	ffmpeg: FFmpegUtils;
	whisperManager: WhisperManager;
	parakeetManager: ParakeetManager;
	modelManager: ModelManager;
	googleCalendarManager: GoogleCalendarManager;
	meetingDetectionEngine: MeetingDetectionEngine;
	hotkeyManager: HotkeyManager;
	slotActions: SlotActions;
	clipboardManager: ClipboardManager;
	textEditMonitor: TextEditMonitor;
	linuxKeyManager: LinuxKeyManager;
	windowManager: WindowManager;
	updateManager: UpdateManager;
	/** Null until the windows are open. */
	getTrayManager: () => TrayManager | null;
	oauthProtocolRegistered: Promise<boolean>;
	oauthProtocol: string;
	getOAuthRedirectUrl: () => string;
}
type Handlers = Record<string, ((...args: never[]) => unknown) | FromPage<never[], unknown>>;

const ROWS: Readonly<Record<string, Row>> = Object.assign({}, ...Object.values(contract));

// oxlint-disable-next-line typescript/no-unsafe-declaration-merging -- the constructor assigns the parts
export interface IPCHandlers extends HubParts {}

/** Where the requests of all windows arrive, and from where all windows hear of changes. It answers nothing itself. */
// oxlint-disable-next-line typescript/no-unsafe-declaration-merging -- the constructor assigns the parts
export class IPCHandlers implements Broadcasting {
	/** Names this run in requests to the cloud. */
	readonly sessionId: string = randomUUID();
	/** Brews wait until these are recorded to their end. */
	readonly activeRecordingNoteIds = new Set<number>();
	/** As the windows last said; so is the next one. */
	speakerDiarizationEnabled = true;
	liveTranscriptIntervalSeconds: number = DEFAULT_LIVE_TRANSCRIPT_INTERVAL_SECONDS;
	readonly gpus: GpuDetection;
	readonly downloadRegistry = new DownloadRegistry();
	readonly bundleMigration: BundleMigration;
	readonly audioStorageManager: AudioStorageManager;
	readonly noteFiles: NoteFiles;
	readonly appNotifier: AppNotifier;
	readonly noteChanges: NoteChanges;
	readonly speechSettings: SpeechSettings;
	readonly dictationPreview: DictationPreview;
	readonly retranscription: Retranscription;

	constructor(parts: HubParts) {
		Object.assign(this, parts);
		const { dataPath } = parts.app;
		this.gpus = new GpuDetection(parts.app);
		this.bundleMigration = new BundleMigration(dataPath);
		this.audioStorageManager = new AudioStorageManager(dataPath);
		this.noteFiles = new NoteFiles({ databaseManager: parts.databaseManager, dataPath });
		this.appNotifier = new AppNotifier(parts);
		this.noteChanges = new NoteChanges(this);
		this.speechSettings = new SpeechSettings(parts.databaseManager);
		this.dictationPreview = new DictationPreview(this);
		this.retranscription = new Retranscription({
			...parts,
			audioStorageManager: this.audioStorageManager,
			speechSettings: this.speechSettings,
			broadcast: this.broadcastToWindows.bind(this),
			onTranscriptRewritten: (note) => {
				this.noteChanges.refresh(note);
				this.noteChanges.brewRewritten(note);
			},
		});

		startAudioCleanup(this.audioStorageManager, this.databaseManager);
		void this.gpus.logDetectedGpus();
		this.setupHandlers();
		this.retranscription.queue.start(); // its jobs may ask for anything above
		this.whisperManager.serverManager.on("cuda-fallback", () =>
			this.broadcastToWindows("cuda-fallback-notification"),
		);
	}

	/** Before any window has a page. Requests that nobody answers yet are refused. */
	setupHandlers(): void {
		this.register(windowsHandlers(this));
		this.register(overlayHandlers(this));

		this.register(transcriptionsHandlers(this));
		this.register(transcriptionGroupsHandlers(this));
		this.register(recordedAudioHandlers(this));
		this.register(transcriptionJobsHandlers(this));
		this.register(dictionaryHandlers(this));
		this.register(notesHandlers(this));
		this.register(foldersHandlers(this));
		this.register(brewsHandlers(this));
		this.register(conversationsHandlers(this));
		this.register(noteExportHandlers(this));
		this.register(contactsHandlers(this));
		this.register(calendarHandlers(this));
		this.register(meetingSettingsHandlers(this));

		this.register(enginesHandlers(this));
		this.register(modelsFolderHandlers(this));
		this.register(modelsHandlers(this));
		this.register(gpuHandlers(this));
		this.register(speechSettingsHandlers(this));
		this.register(dictationPreviewHandlers(this));
		this.register(dictationHandlers(this));

		this.register(keysHandlers(this));
		this.register(hotkeysHandlers(this));
		this.register(dictationKeyHandlers(this));
		this.register(settingFanoutHandlers(this));
		this.register(autoStartHandlers(this));
		this.register(appHandlers(this));
		this.register({ cleanupApp: () => resetEverything(this) });
		this.register(diagnosticsHandlers(this));
		this.register(healthHandlers(this));
		this.register(sessionHandlers(this));

		this.register(chatPopoutHandlers(this));
		this.register(smallWindowsHandlers(this));
		this.register(noticeWindowsHandlers(this));
		this.register(notificationsHandlers(this));
		this.register(updatesHandlers(this));
		this.register(updateNoticeHandlers(this));
	}

	/** Handlers by their member's name; its row of the contract knows the channel. */
	private register(handlers: Handlers): void {
		for (const [name, handler] of Object.entries(handlers)) {
			const row = ROWS[name];
			const answer: RequestHandler =
				"fromPage" in handler ? handler.fromPage : (_page, ...args) => handler(...args);
			if (row?.kind === "request") this.messages.handle(row.channel, answer);
			else if (row?.kind === "send") this.messages.on(row.channel, answer);
			else throw new Error(`No window can ask for "${name}"`);
		}
	}

	getFFmpegPath(): string | null {
		return this.ffmpeg.getFFmpegPath();
	}
	async completeSlackOAuth(_deepLinkUrl: string): Promise<void> {
		throw new Error("Slack can't be connected yet");
	}

	broadcastToWindows<C extends keyof BridgeEvents>(channel: C, ...value: EventValue<C>): void {
		this.windows.broadcast(channel, ...value);
	}
	broadcastNextTurn<C extends keyof BridgeEvents>(channel: C, ...value: EventValue<C>): void {
		setImmediate(() => this.broadcastToWindows(channel, ...value));
	}
}
