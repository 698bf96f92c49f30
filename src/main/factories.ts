/*
 * Holds the recipes by which the start builds the application's long-lived objects. A recipe gets
 * the objects made so far and the context of the start, and returns the new object without storing
 * it. Whatever it reads from `made` while it runs must exist by then, so callers have to ask for
 * objects in the order of these dependencies. Objects that may come later are reached through
 * functions that look them up at the moment of the call.
 */
import { join } from "node:path";
import { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { SidecarPidFile, SidecarRegistry } from "#helpers/app/processes/sidecars.ts";
import { ModelManager } from "#helpers/catalogue/modelManager.ts";
import { LocalMcpServer } from "#helpers/chat/localMcpServer.ts";
import { CliBridge } from "#helpers/cli/cliBridge.ts";
import { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { GlobeKeyManager } from "#helpers/hotkeys/listeners/globeKeyManager.ts";
import { LinuxKeyManager } from "#helpers/hotkeys/listeners/linuxKeyManager.ts";
import { WindowsKeyManager } from "#helpers/hotkeys/listeners/windowsKeyManager.ts";
import { createSlotActions } from "#helpers/hotkeys/slotActions.ts";
import { ClipboardManager } from "#helpers/insertion/clipboardManager.ts";
import { TextEditMonitor } from "#helpers/insertion/textEditMonitor.ts";
import { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import { IPCHandlers } from "#helpers/ipc/ipcHandlers.ts";
import { pushDictationTarget, selectMicrophone } from "#helpers/ipc/settingFanoutHandlers.ts";
import {
	AudioTapManager,
	LinuxPortalAudioManager,
	MeetingAecManager,
} from "#helpers/meetings/audioHelpers.ts";
import { MeetingDetectionEngine } from "#helpers/meetings/meetingDetectionEngine.ts";
import { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import { WhisperCudaManager } from "#helpers/speech/whisperCudaManager.ts";
import { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { createGoogleCalendarTokenStore } from "#helpers/store/calendar/googleCalendarTokenStore.ts";
import { DatabaseManager, databaseFileName } from "#helpers/store/databaseManager.ts";
import { installAppMenu } from "#helpers/windows/menus/appMenu.ts";
import { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import { UpdateManager } from "#helpers/windows/updates/updateManager.ts";
import { WindowManager } from "#helpers/windows/windowManager.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Factories } from "./start.ts";

/** How each object is made. Tests of the start put others in their places. */
export const factories: Factories = {
	// Needs no other object and has to come first: the token store, the configuration and the
	// calendar tokens of the database all receive it.
	secretCrypto: (_, { shell }) => new SecretCrypto(shell.keychain, shell.app.dataPath),
	tokenStore: (made, { shell }) => new TokenStore(shell.app.dataPath, made.secretCrypto),
	environmentManager: (made, { shell }) => new EnvironmentManager(shell.app, made.secretCrypto),
	// The spread copies what `made` holds at this moment, so the environment manager must be there
	// already; an object made later is not in the copy. On equal names `made` wins over `shell`.
	hotkeyManager: (made, { shell }) => new HotkeyManager({ ...shell, ...made }),
	windowManager: (made, { shell, links }) =>
		new WindowManager({
			shell,
			hotkeyManager: made.hotkeyManager,
			// The window manager arrives as an argument because it is still being constructed here
			// and cannot yet be read from `made`.
			installAppMenu: ({ windowManager }) => installAppMenu({ shell, windowManager }),
			flushPendingSupabaseCallback: () => links.flushPendingSupabaseCallback(),
		}),
	// Development runs choose their file name by a flag, in the same data folder. The calendar
	// tokens are encrypted with `secretCrypto`, which must therefore be made before.
	databaseManager: (made, { shell }) =>
		new DatabaseManager({
			file: join(shell.app.dataPath, databaseFileName(process.env.NODE_ENV === "development")),
			log: debugLogger,
			calendarTokens: createGoogleCalendarTokenStore(shell.app.dataPath, made.secretCrypto),
		}),
	clipboardManager: (_, { shell }) => new ClipboardManager({ shell, app: shell.app }),
	sidecarPidFile: (_, { shell }) => new SidecarPidFile(shell.app.dataPath),
	sidecars: () => new SidecarRegistry(),
	ffmpeg: (_, { shell }) => new FFmpegUtils(shell.app),
	// `ffmpeg` and `sidecarPidFile` are read at once, so both must precede this object in the list
	// given to `make`.
	whisperManager: (made, { shell }) =>
		new WhisperManager({ app: shell.app, ffmpeg: made.ffmpeg, pidFile: made.sidecarPidFile }),
	whisperCudaManager: () => new WhisperCudaManager(),
	parakeetManager: (_, { shell }) => new ParakeetManager(shell.app),
	modelManager: () => new ModelManager(),
	googleCalendarManager: (made) => new GoogleCalendarManager(made.databaseManager),
	meetingDetectionEngine: () => new MeetingDetectionEngine(),
	updateManager: ({ windowManager }, { shell, slots }) =>
		new UpdateManager({
			app: shell.app,
			windowManager,
			// The tray is made after this object, so its slot is looked up at each call. Until it
			// is filled, the optional call does nothing.
			updateTrayMenu: () => slots.trayManager?.updateTrayMenu(),
		}),
	windowsKeyManager: (_, { shell }) => new WindowsKeyManager(shell.app),
	linuxKeyManager: (_, { shell }) => new LinuxKeyManager(shell.app),
	textEditMonitor: () => new TextEditMonitor(),
	audioTapManager: () => new AudioTapManager(),
	linuxPortalAudioManager: () => new LinuxPortalAudioManager(),
	meetingAecManager: () => new MeetingAecManager(),
	// The three objects are taken when the recipe runs, but the lock and the window actions are
	// asked for only when a hotkey fires. The arrow functions also keep each method bound to its
	// object.
	slotActions: ({ hotkeyManager, windowManager, meetingDetectionEngine }) =>
		createSlotActions(hotkeyManager, () => windowManager.isForceUpdateLocked(), {
			agent: () => inBackground(debugLogger, "The chat pop-out", windowManager.toggleChatPopout()),
			meeting: () => meetingDetectionEngine.startManualMeeting(),
			record: () =>
				inBackground(debugLogger, "The recording hotkey", windowManager.queueNoteRecordingToggle()),
		}),
	// The hub receives shell and managers as one flat object, copied at this moment. It therefore
	// has to follow the managers whose requests it answers, and the fields below the spreads win
	// over equal names in them.
	ipcHandlers: (made, { shell, slots, protocol, isProtocolRegistered }) =>
		new IPCHandlers({
			...shell,
			...made,
			// The tray follows the hub and needs it in turn. A getter breaks that circle, and it
			// answers null while there is no tray.
			getTrayManager: () => slots.trayManager ?? null,
			oauthProtocolRegistered: isProtocolRegistered,
			oauthProtocol: protocol,
			getOAuthRedirectUrl: () => `${protocol}://auth/callback`,
		}),
	localMcpServer: () => new LocalMcpServer(),
	cliBridge: (made) => new CliBridge(made.ipcHandlers),
	trayManager: (made, { shell }) =>
		new TrayManager({
			shell,
			...made,
			// Choices in the tray menu go through the hub's own functions, and `made.ipcHandlers`
			// is read only when a note or a microphone is chosen.
			selectDictationNote: (noteId) => pushDictationTarget(made.ipcHandlers, noteId),
			selectMicrophone: (choice) => selectMicrophone(made.ipcHandlers, choice),
		}),
	globeKeyManager: (_, { shell }) => new GlobeKeyManager(shell.app),
};
