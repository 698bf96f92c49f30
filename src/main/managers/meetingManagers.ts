/*
 * Extends the engine recipe with the steps for calendars, call detection, capture and
 * transcription, each step taking what earlier ones left in `made`. Their order is a dependency
 * order: detection hooks into the calendar and the window manager, and the transcription of
 * recordings needs the batch recordings and rows made above it. System sound comes from the audio
 * tap where that is supported and from the Linux portal otherwise, behind one shared object. Some
 * objects go through `running.own`, which takes their functions for stopping and wiping along with
 * them.
 */
import { readBuildSettings } from "#helpers/app/configuration/buildSettings.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { openSystemSettings } from "#helpers/app/systemSettings.ts";
import { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import { SlackAdapter } from "#helpers/integrations/slackAdapter.ts";
import { SlackOAuth } from "#helpers/integrations/slackOAuth.ts";
import { AudioTapManager } from "#helpers/meetings/capture/audioTapManager.ts";
import { BatchRecordingManager } from "#helpers/meetings/capture/batchRecordingManager.ts";
import { LinuxPortalAudioManager } from "#helpers/meetings/capture/linuxPortalAudioManager.ts";
import { PageRecordings } from "#helpers/meetings/capture/pageRecordings.ts";
import { RecordingRows } from "#helpers/meetings/capture/recordingRows.ts";
import { KeptSessions } from "#helpers/meetings/capture/recoverSessions.ts";
import { SharedSystemAudio } from "#helpers/meetings/capture/systemAudio.ts";
import { SystemAudioPlan } from "#helpers/meetings/capture/systemAudioPlan.ts";
import { RecordingTranscription } from "#helpers/meetings/capture/transcribeRecording.ts";
import { createWithoutEcho } from "#helpers/meetings/capture/withoutEcho.ts";
import { AudioActivityDetector } from "#helpers/meetings/detection/audioActivityDetector.ts";
import { MeetingDetectionEngine } from "#helpers/meetings/detection/meetingDetectionEngine.ts";
import { LiveCallTranscriber } from "#helpers/meetings/live/liveCallTranscriber.ts";
import { MeetingAecManager } from "#helpers/meetings/meetingAecManager.ts";
import { MeetingTranscription } from "#helpers/meetings/streaming/meetingTranscription.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import { isSessionLive } from "#utils/account/authTokenLiveness.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { engineManagers } from "./engineManagers.ts";

/** Calendars, calls and their recordings. */
export const meetingManagers = engineManagers
	.add("googleCalendarManager", (made, { shell, running }) =>
		running.own(new GoogleCalendarManager({ ...made, ...made.broadcasting, ...shell.system }), {
			// The same stop stands here and under the wipe, where it is listed ahead of revoking
			// the tokens, so it has to bear a second call if both happen.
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
		// A function, not a value: the answer can change after this step has run. Either source is
		// enough, and the account session is looked at only when the token store says no.
		const isSignedIn = () => made.tokenStore.isSignedIn() || isSessionLive(made.accountSession.get());
		const audioActivityDetector = new AudioActivityDetector({ app: shell.app, isSignedIn });
		const { dialogs } = shell;
		const detection = new MeetingDetectionEngine({
			...made,
			...made.broadcasting,
			audioActivityDetector,
			dialogs,
		});
		// The window manager is made earlier and can't get the engine through its constructor, so
		// the reference is set afterwards.
		made.windowManager.meetingDetectionEngine = detection;
		made.googleCalendarManager.setMeetingPromptHandler((event, mode) => {
			// Only "auto" starts without asking; any other mode leads to a prompt. The start goes
			// to `inBackground`, so the calendar's handler returns without waiting for it.
			if (mode !== "auto") detection.promptForCalendarMeeting(event);
			else inBackground(debugLogger, "A meeting's recording", detection.autoStartCalendarMeeting(event));
		});
		return running.own(detection, { stop: () => detection.stop() });
	})
	.add("linuxPortalAudioManager", ({ windowManager }, { shell: { app, dialogs } }) => {
		const onUnanswered = () => {
			const title = i18nMain.t("notes.capture.systemAudioAsked.unanswered");
			const description = i18nMain.t("notes.capture.systemAudioAsked.microphone");
			const notice = { title, description, duration: 15_000 };
			// Window and texts are looked up when the notice goes out, not when this step runs, so
			// a window made later is found.
			sendEvent(windowManager.mainWindow?.page, "recording-trouble", notice);
		};
		return new LinuxPortalAudioManager({ app, dialogs, onUnanswered });
	})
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
		// `recognise` lies one level down, where spreading `made` doesn't reach it. It is passed
		// on without its object, so it must not need `speechInForce` as its `this`.
		const { recognise } = made.speechInForce;
		return new LiveCallTranscriber({ ...made, ...made.broadcasting, recognise });
	})
	.add("pageRecordings", (made, { running }) =>
		running.own(new PageRecordings(made), {
			// Ending the recordings and closing their files are registered apart, under different
			// hooks; the second one carries a label.
			stop: (recordings) => recordings.end(),
			stopServer: ["recordings", (recordings) => recordings.closeFiles()],
		}),
	)
	.add("meetingTranscription", (made, { shell }) => {
		// A factory, because each call gives a canceller of its own, apart from the shared
		// `meetingAecManager`. These aren't registered with `running`: they belong to whoever asks
		// for them.
		const createCanceller = () => new MeetingAecManager(shell.app);
		return new MeetingTranscription({ ...made, createCanceller });
	});
