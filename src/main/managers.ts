import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import type { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import type { SidecarPidFile, SidecarRegistry } from "#helpers/app/processes/sidecars.ts";
import type { ModelManager } from "#helpers/catalogue/modelManager.ts";
import type { LocalMcpServer } from "#helpers/chat/localMcpServer.ts";
import type { CliBridge } from "#helpers/cli/cliBridge.ts";
import type { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import type { GlobeKeyManager } from "#helpers/hotkeys/listeners/globeKeyManager.ts";
import type { LinuxKeyManager } from "#helpers/hotkeys/listeners/linuxKeyManager.ts";
import type { WindowsKeyManager } from "#helpers/hotkeys/listeners/windowsKeyManager.ts";
import type { SlotActions } from "#helpers/hotkeys/slotActions.ts";
import type { ClipboardManager } from "#helpers/insertion/clipboardManager.ts";
import type { TextEditMonitor } from "#helpers/insertion/textEditMonitor.ts";
import type { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import type { IPCHandlers } from "#helpers/ipc/ipcHandlers.ts";
import type {
	AudioTapManager,
	LinuxPortalAudioManager,
	MeetingAecManager,
} from "#helpers/meetings/audioHelpers.ts";
import type { MeetingDetectionEngine } from "#helpers/meetings/meetingDetectionEngine.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import type { WhisperCudaManager } from "#helpers/speech/whisperCudaManager.ts";
import type { WhisperManager } from "#helpers/speech/whisperManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import type { UpdateManager } from "#helpers/windows/updates/updateManager.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";

/** What start-up makes, each once in a run and never replaced. */
export interface Managers {
	secretCrypto: SecretCrypto;
	tokenStore: TokenStore;
	environmentManager: EnvironmentManager;
	hotkeyManager: HotkeyManager;
	windowManager: WindowManager;
	databaseManager: DatabaseManager;
	clipboardManager: ClipboardManager;
	sidecarPidFile: SidecarPidFile;
	sidecars: SidecarRegistry;
	ffmpeg: FFmpegUtils;
	whisperManager: WhisperManager;
	whisperCudaManager: WhisperCudaManager;
	parakeetManager: ParakeetManager;
	modelManager: ModelManager;
	googleCalendarManager: GoogleCalendarManager;
	meetingDetectionEngine: MeetingDetectionEngine;
	updateManager: UpdateManager;
	windowsKeyManager: WindowsKeyManager;
	linuxKeyManager: LinuxKeyManager;
	textEditMonitor: TextEditMonitor;
	audioTapManager: AudioTapManager;
	linuxPortalAudioManager: LinuxPortalAudioManager;
	meetingAecManager: MeetingAecManager;
	slotActions: SlotActions;
	ipcHandlers: IPCHandlers;
	cliBridge: CliBridge;
	localMcpServer: LocalMcpServer;
	trayManager: TrayManager;
	globeKeyManager: GlobeKeyManager;
}
