/*
 * Binds the handler groups of the application to the message channels that windows use. HANDLERS
 * lists the functions that build the groups, and HubParts is worked out from their parameter
 * types, so the caller must supply what they ask for. The constructor merges those parts into the
 * instance, hands that one object to the builders and registers what they return, with ROWS
 * turning a member's name into its channel and kind. Handlers thereby share managers and run state
 * through the same hub. A new group goes into the list, and its members must stand in the contract
 * as a request or a send.
 */
import { contract } from "#bridge/appBridge.ts";
import { type FromPage, type Row } from "#bridge/define.ts";
import { RUN_ID } from "#helpers/account/runId.ts";
import { type ResetNeeds, resetEverything } from "#helpers/app/fullReset.ts";
import { completeSlackOAuth } from "#helpers/integrations/connectIntegration.ts";
import { cloudRequestHandlers } from "#helpers/ipc/account/cloudRequestHandlers.ts";
import { referralHandlers } from "#helpers/ipc/account/referralHandlers.ts";
import { sessionHandlers } from "#helpers/ipc/account/sessionHandlers.ts";
import { settingsBackupHandlers } from "#helpers/ipc/account/settingsBackupHandlers.ts";
import { appHandlers } from "#helpers/ipc/app/appHandlers.ts";
import { autoStartHandlers } from "#helpers/ipc/app/autoStartHandlers.ts";
import { diagnosticsHandlers } from "#helpers/ipc/app/diagnosticsHandlers.ts";
import { healthHandlers } from "#helpers/ipc/app/healthHandlers.ts";
import { keysHandlers } from "#helpers/ipc/app/keysHandlers.ts";
import { settingFanoutHandlers } from "#helpers/ipc/app/settingFanoutHandlers.ts";
import { brewsHandlers } from "#helpers/ipc/brews/brewsHandlers.ts";
import { catalogueHandlers } from "#helpers/ipc/catalogue/catalogueHandlers.ts";
import { gpuHandlers, modelsHandlers } from "#helpers/ipc/catalogue/modelsHandlers.ts";
import { agentHandlers } from "#helpers/ipc/chat/agentHandlers.ts";
import { chatPopoutHandlers } from "#helpers/ipc/chat/chatPopoutHandlers.ts";
import { conversationsHandlers } from "#helpers/ipc/chat/conversationsHandlers.ts";
import { notesSearchHandlers } from "#helpers/ipc/chat/notesSearchHandlers.ts";
import { dictationHandlers } from "#helpers/ipc/dictation/dictationHandlers.ts";
import { dictationPreviewHandlers } from "#helpers/ipc/dictation/dictationPreviewHandlers.ts";
import { mediaHandlers } from "#helpers/ipc/dictation/mediaHandlers.ts";
import { recordingHandlers } from "#helpers/ipc/dictation/recordingHandlers.ts";
import { spokenRecordingsHandlers } from "#helpers/ipc/dictation/spokenRecordingsHandlers.ts";
import { dictationKeyHandlers, hotkeysHandlers } from "#helpers/ipc/hotkeys/hotkeysHandlers.ts";
import { calendarHandlers } from "#helpers/ipc/integrations/calendarHandlers.ts";
import { captureModeHandlers } from "#helpers/ipc/integrations/captureModeHandlers.ts";
import { contactsHandlers } from "#helpers/ipc/integrations/contactsHandlers.ts";
import { integrationsHandlers } from "#helpers/ipc/integrations/integrationsHandlers.ts";
import { mcpServerHandlers } from "#helpers/ipc/integrations/mcpServerHandlers.ts";
import { batchRecordingHandlers } from "#helpers/ipc/meetings/batchRecordingHandlers.ts";
import { liveCallHandlers } from "#helpers/ipc/meetings/liveCallHandlers.ts";
import { meetingOffersHandlers } from "#helpers/ipc/meetings/meetingOffersHandlers.ts";
import { meetingSettingsHandlers } from "#helpers/ipc/meetings/meetingSettingsHandlers.ts";
import { meetingTranscriptionHandlers } from "#helpers/ipc/meetings/meetingTranscriptionHandlers.ts";
import { systemAudioHandlers } from "#helpers/ipc/meetings/systemAudioHandlers.ts";
import { foldersHandlers } from "#helpers/ipc/notes/foldersHandlers.ts";
import { noteExportHandlers } from "#helpers/ipc/notes/noteExportHandlers.ts";
import { notesHandlers } from "#helpers/ipc/notes/notesHandlers.ts";
import { enterpriseHandlers } from "#helpers/ipc/reasoning/enterpriseHandlers.ts";
import { llamaBuildsHandlers } from "#helpers/ipc/reasoning/llamaBuildsHandlers.ts";
import { llamaHandlers, reasoningHandlers } from "#helpers/ipc/reasoning/reasoningHandlers.ts";
import { cloudSpeechHandlers } from "#helpers/ipc/speech/cloudSpeechHandlers.ts";
import { cudaHandlers } from "#helpers/ipc/speech/cudaHandlers.ts";
import { enginesHandlers, modelsFolderHandlers } from "#helpers/ipc/speech/enginesHandlers.ts";
import { speechSettingsHandlers } from "#helpers/ipc/speech/speechSettingsHandlers.ts";
import { streamingHandlers } from "#helpers/ipc/speech/streamingHandlers.ts";
import { dictionaryHandlers } from "#helpers/ipc/store/dictionaryHandlers.ts";
import { recordedAudioHandlers } from "#helpers/ipc/transcript/recordedAudioHandlers.ts";
import { transcriptionGroupsHandlers } from "#helpers/ipc/transcript/transcriptionGroupsHandlers.ts";
import { transcriptionJobsHandlers } from "#helpers/ipc/transcript/transcriptionJobsHandlers.ts";
import { transcriptionsHandlers } from "#helpers/ipc/transcript/transcriptionsHandlers.ts";
import { noticeWindowsHandlers } from "#helpers/ipc/windows/noticeWindowsHandlers.ts";
import { notificationsHandlers } from "#helpers/ipc/windows/notificationsHandlers.ts";
import { smallWindowsHandlers } from "#helpers/ipc/windows/smallWindowsHandlers.ts";
import { updateNoticeHandlers, updatesHandlers } from "#helpers/ipc/windows/updatesHandlers.ts";
import { overlayHandlers, windowsHandlers } from "#helpers/ipc/windows/windowsHandlers.ts";
import type { RequestHandler, ShellMessages } from "#types/shell.ts";
import type { MeetingSpeakerConfig } from "#utils/transcript/meetingSpeakerConfig.ts";

/**
 * With never[] as parameters, functions with differing argument lists all fit this type. The other
 * form is an object whose fromPage function also wants the asking page.
 */
type Handlers = Record<string, ((...args: never[]) => unknown) | FromPage<never[], unknown>>;

/** Who answers which requests. What each of them works with stands in its own file. */
const HANDLERS = [
	windowsHandlers,
	overlayHandlers,
	transcriptionsHandlers,
	transcriptionGroupsHandlers,
	recordedAudioHandlers,
	transcriptionJobsHandlers,
	dictionaryHandlers,
	notesHandlers,
	foldersHandlers,
	brewsHandlers,
	conversationsHandlers,
	notesSearchHandlers,
	agentHandlers,
	noteExportHandlers,
	contactsHandlers,
	calendarHandlers,
	captureModeHandlers,
	integrationsHandlers,
	mcpServerHandlers,
	meetingSettingsHandlers,
	meetingOffersHandlers,
	liveCallHandlers,
	systemAudioHandlers,
	batchRecordingHandlers,
	meetingTranscriptionHandlers,
	enginesHandlers,
	modelsFolderHandlers,
	cudaHandlers,
	cloudSpeechHandlers,
	catalogueHandlers,
	modelsHandlers,
	gpuHandlers,
	llamaHandlers,
	llamaBuildsHandlers,
	reasoningHandlers,
	enterpriseHandlers,
	speechSettingsHandlers,
	streamingHandlers,
	dictationPreviewHandlers,
	dictationHandlers,
	mediaHandlers,
	spokenRecordingsHandlers,
	recordingHandlers,
	keysHandlers,
	hotkeysHandlers,
	dictationKeyHandlers,
	settingFanoutHandlers,
	autoStartHandlers,
	appHandlers,
	(hub: ResetNeeds) => ({ cleanupApp: () => resetEverything(hub) }),
	diagnosticsHandlers,
	healthHandlers,
	sessionHandlers,
	cloudRequestHandlers,
	referralHandlers,
	settingsBackupHandlers,
	chatPopoutHandlers,
	smallWindowsHandlers,
	noticeWindowsHandlers,
	notificationsHandlers,
	updatesHandlers,
	updateNoticeHandlers,
];

/**
 * Turns a union into an intersection. The outer condition makes one function type per member;
 * inferring a single parameter that suits them all yields { a } & { b } from { a } | { b }. A
 * plain union would not do, since the one hub has to satisfy all group builders at the same time.
 */
type AllOf<Union> = (Union extends unknown ? (needs: Union) => void : never) extends (
	needs: infer All,
) => void
	? All
	: never;
/** What changes while the application runs, and belongs to no manager. */
interface RunState {
	/** Names this run in requests to the cloud. */
	sessionId: string;
	/** As the windows last said; so is the next one. */
	speakerDiarizationEnabled: boolean;
	/** Of the running recording, or of the next; null while no window has chosen. */
	activeMeetingSpeakerConfig: MeetingSpeakerConfig | null;
}
/** Everything that handlers work with, under the name that they know it by. */
export type HubParts = Omit<AllOf<Parameters<(typeof HANDLERS)[number]>[0]>, keyof RunState> & {
	/**
	 * Wanted by the constructor itself, which uses handle for requests and on for sends. The keys
	 * of RunState are taken out above because IPCHandlers brings them along.
	 */
	messages: Pick<ShellMessages, "handle" | "on">;
};

/**
 * One flat lookup over all tables. Object.assign keeps the last row of a repeated name, so member
 * names have to be unique across the tables, not just within one.
 */
const ROWS: Readonly<Record<string, Row>> = Object.assign({}, ...Object.values(contract));

/** Where the requests of all windows arrive. It answers nothing itself; those that nobody answers yet are refused. */
export class IPCHandlers implements RunState {
	readonly sessionId = RUN_ID;
	/**
	 * Stands at true until a window says otherwise. Handlers have to read it from the hub when
	 * they need it: a copy taken while their group is built would stay at the starting value.
	 */
	speakerDiarizationEnabled = true;
	activeMeetingSpeakerConfig: MeetingSpeakerConfig | null = null;
	/** For the address that the browser hands back; no window can ask for it. */
	readonly completeSlackOAuth: (deepLinkUrl: string) => Promise<unknown>;

	constructor(parts: HubParts) {
		// Object.assign returns the instance itself, so hub and this are the same object, and what
		// one handler writes to the hub the others can read. The field initialisers have run by
		// now, which puts the run state in place before a group is built.
		const hub = Object.assign(this, parts);
		// Needs the merged hub, hence set here and not at the field. The name called inside the
		// arrow is the imported function, so this doesn't call itself.
		this.completeSlackOAuth = (deepLinkUrl) => completeSlackOAuth(hub, deepLinkUrl);
		// Groups are built once, in list order, and registered straight away. An error in one
		// builder or registration ends the constructor, and the groups after it get no channels.
		for (const handlers of HANDLERS) this._register(hub.messages, handlers(hub));
	}

	/** Handlers by their member's name; its row of the contract knows the channel. */
	private _register(messages: HubParts["messages"], handlers: Handlers): void {
		for (const [name, handler] of Object.entries(handlers)) {
			const row = ROWS[name];
			// Handlers made with fromPage get the page as their first argument; for plain ones it
			// is dropped. So batchRecordingOpen receives the page and its options, while
			// batchRecordingClose receives just the object with the token.
			const answer: RequestHandler =
				"fromPage" in handler ? handler.fromPage : (_page, ...args) => handler(...args);
			// A name that the contract lacks has no row and falls through to the throw, as does a
			// row of another kind, such as local. A misspelt handler thus shows at construction
			// and not when a window first asks.
			if (row?.kind === "request") messages.handle(row.channel, answer);
			else if (row?.kind === "send") messages.on(row.channel, answer);
			else throw new Error(`No window can ask for "${name}"`);
		}
	}
}
