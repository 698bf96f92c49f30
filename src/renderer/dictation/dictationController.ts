import { createStore, type StoreApi } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { AudioManager, type EngineState } from "#renderer/dictation/capture/audioManager.ts";
import type { Capture } from "#renderer/dictation/capture/capture.ts";
import { playStartCue, playStopCue } from "#renderer/dictation/capture/dictationCues.ts";
import { addNotification } from "#renderer/notices/notificationStore.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { hydrateFromLocalStorage, reloadSecureApiKeys } from "#renderer/settings/sync.ts";
import type { ToastOptions, ToastState } from "#renderer/ui/toasts/toastStore.ts";
import { useRunningRecordings } from "#renderer/windows/runningRecordings.ts";
import { isBusyPhase } from "#utils/dictation/capturePhases.ts";
import { interruptedError, type RecordingError } from "#utils/dictation/recordingErrors.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { resolveCancelHotkey } from "#utils/settings/resolveCancelHotkey.ts";
import { findAskedNote } from "./askedNote.ts";
import { setDictationCaptureInFlight } from "./dictationCaptureStore.ts";
import {
	busyNotice,
	conversationNotice,
	errorNotice,
	lateNotice,
	noAudioNotice,
	noTargetNotice,
	notStoredNotice,
	type ShowToast,
} from "./dictationNotices.tsx";
import { confirmLines, deliverDictation } from "./dictationOutcomes.ts";
import { findMissingModel, findTarget, makeTargetNote } from "./startChecks.ts";
import { tell } from "./tell.ts";

/** An output that hangs never gets to the end of a tone. */
const CUE_LIMIT_MS = 1000;
/** So long a dictation may go on before the new note is open for which it is meant. */
const NEW_NOTE_MS = 2000;

/** A conversation that the control panel records would have a dictation's tones as the others' side. */
const isOverheard = () =>
	useRunningRecordings.getState().some(({ by, isConversation }) => by === "controlPanel" && isConversation);
/** The control panel records a conversation into it: it would get each word of a dictation twice. */
const findRecordedNote = () =>
	useRunningRecordings.getState().find(({ by }) => by === "controlPanel")?.noteId ?? null;

export interface DictationActions {
	/** Answer whether a capture started, or was stopped or cancelled. */
	startRecording(): Promise<boolean>;
	stopRecording(): boolean;
	cancelRecording(): boolean;
	cancelProcessing(): boolean;
	/** What the microphone button does: the same as the key, but it also ends a conversation. */
	toggleListening(): void;
}
export type Toasts = Pick<ToastState, "toast" | "dismiss">;
export interface DictationController extends DictationActions {
	store: StoreApi<EngineState>;
	/** Follows the hotkeys until the answer is called. `onCommand` runs after each command of theirs. */
	connect(onCommand: () => void): () => void;
}

/** Leads captures from the hotkey to their text: checks, target, cancel key, sounds and notices. */
export function createDictation(bridge: AppBridge, { toast: show, dismiss }: Toasts): DictationController {
	const audio = new AudioManager(bridge, getSettings);
	const store = createStore<EngineState>(() => audio.getState());
	const paused = new Set<Capture>();

	// One after another: a very short capture would else leave the key taken from every other program.
	let keyWork: Promise<unknown> = Promise.resolve();
	const setCancelKey = (ask: () => Promise<unknown> | undefined) => {
		const isDone = keyWork.then(ask);
		tell("The cancel hotkey could not be changed", isDone);
		keyWork = isDone.catch(() => {}); // told already
	};

	const warmUp = () => tell("No connection waits for the next dictation", audio.streaming.warmUp());
	/** After some idle minutes a local model has left the memory. It comes back while the user speaks. */
	const loadLanguageModel = () => {
		const { provider, model } = getTextReader();
		if (provider !== "local" || !getSettings().useCleanupModel) return;
		tell("The language model could not be loaded", bridge.llamaServerStart(model));
	};
	const hidePreview = () => tell("The preview could not be hidden", bridge.hideDictationPreview());
	const onStateChange = (capture: Capture) => {
		if (capture === audio.current) {
			store.setState(audio.getState());
			// Notes that are opened meanwhile don't become the target.
			setDictationCaptureInFlight(isBusyPhase(capture.phase));
		}
		if (capture.phase === "abandoned") {
			hidePreview(); // it would wait for the text for ever
			if (!capture.isCancelled && !capture.isConversation) show(lateNotice());
		}
		if (isBusyPhase(capture.phase)) return;
		warmUp(); // also for an account that has signed in since the last time
		if (!paused.delete(capture)) return;
		tell("Media could not be resumed", bridge.resumeMediaPlayback());
	};
	const tellOf = (error: RecordingError, alsoNotStored?: ToastOptions, showIt: ShowToast = show) => {
		const notice = errorNotice(error, bridge, show);
		const { title: loss = "", description: cure = "", duration } = alsoNotStored ?? {};
		const both = {
			// First what can be mended: the overlay has room for a few lines.
			description: [joinSentences(loss, cure), notice.description].filter(Boolean).join("\n"),
			duration,
		};
		showIt({ ...notice, ...(alsoNotStored && both), isRecorded: true });
		const { variant, title = "" } = notice;
		const { transcriptionId, spokenText: text } = error;
		const isKept = !text || getSettings().dataRetentionEnabled; // who keeps no dictations keeps none here
		const description = (isKept && notice.description) || "";
		const type = variant === "destructive" ? "error" : "info";
		const more = { ...(transcriptionId && { transcriptionId }), ...(text && isKept && { text }) };
		addNotification({ type, title, description, ...more });
	};
	/** Whoever is in a call looks elsewhere, and would speak to nobody: it stands there until it is over, or the call is. */
	const showTrouble: ShowToast = ({ title, description }) =>
		bridge.tellRecordingTrouble({ title, description, duration: 0 });
	/** A dictation that has just found no room. Its failure comes in the same moment, and one notice tells both. */
	let unstored: { error?: RecordingError } | null = null;
	const onError = (error: RecordingError, capture: Capture) => {
		// An old failure comes after the next preview has opened.
		if (!error.hasWords && capture === audio.current) hidePreview();
		if (unstored && !error.hasWords && !error.transcriptionId) unstored.error = error;
		else tellOf(error, undefined, capture.isConversation && !capture.isReleased ? showTrouble : show);
	};
	const onWaiting = async (stored: Promise<number | null>) => {
		const found: typeof unstored = {};
		unstored = found;
		const [disk] = await Promise.all([
			bridge.getFullDisk().catch(() => null), // it can't be stored, whatever the reason
			new Promise((next) => setTimeout(next)),
		]);
		if (unstored === found) unstored = null;
		if (found.error) tellOf(found.error, notStoredNotice(disk));
		else show(notStoredNotice(disk));
		const transcriptionId = await stored;
		if (transcriptionId !== null) tellOf({ title: "dictation.failed", transcriptionId });
	};
	/** Of a crash, or of the last run. */
	const takeUpInterrupted = async () => {
		for (const id of await bridge.takeUpInterrupted()) {
			// Whoever has just started the computer isn't looking yet: it stands there until the words are.
			tellOf(interruptedError("dictation.interrupted", id), undefined, (notice) => {
				const toast = show({ ...notice, duration: 0 });
				bridge.onTranscriptionUpdated((row) => {
					if (row.id === id && row.status === "completed") dismiss(toast);
				});
			});
		}
	};

	/** Also what a page leaves behind that crashes in mid-recording, and after a command that begins no recording. */
	const closeNotice = () => {
		tell("The recording notice could not be closed", bridge.notifyRecordingStopped());
	};
	const freeCancelKey = () => setCancelKey(() => bridge.unregisterCancelHotkey());

	/** Again, when the computer's sound has joined. */
	const announce = (capture: Capture) => {
		const { phase, target, isSystemAudioRecorded: systemAudioActive, isConversation } = capture;
		if (phase !== "recording" && phase !== "streaming") return;
		const notice = { noteId: target.noteId, systemAudioActive, isConversation };
		tell("The recording notice could not be shown", bridge.notifyRecordingStarted(notice));
	};
	const onRecording = (capture: Capture) => {
		if (getSettings().pauseMediaOnDictation) {
			paused.add(capture);
			tell("Media could not be paused", bridge.pauseMediaPlayback());
		}
		if (!capture.isConversation) {
			const limit = new Promise<void>((resolve) => setTimeout(resolve, CUE_LIMIT_MS));
			void Promise.race([isOverheard() || playStartCue(), limit]).then(() => capture.onCueOver());
		}
		announce(capture);
	};

	/** A busy computer opens a new note only after the key was pressed that should fill it. Nobody waits for that. */
	const followAskedNote = (capture: Capture, pressedAt: number) => {
		const look = () => {
			const noteId = findAskedNote(pressedAt);
			if (noteId === null || noteId === capture.target.noteId) return;
			capture.moveTo(noteId);
			store.setState(audio.getState());
			announce(capture);
		};
		const stopFollowing = useSettingsStore.subscribe(look);
		addEventListener("storage", look); // either may be heard of first
		const stop = () => {
			clearTimeout(limit);
			stopFollowing();
			removeEventListener("storage", look);
		};
		const limit = setTimeout(stop, NEW_NOTE_MS);
		capture.hold(stop);
		look();
	};

	/** Answers whether the capture may open the microphone. It may have been given up during any of the waits. */
	const prepare = async (capture: Capture, noteId: number | null): Promise<boolean> => {
		const pressedAt = Date.now();
		hydrateFromLocalStorage(); // another window may have changed the settings just now
		void reloadSecureApiKeys(); // needed only once the words are there
		const [missing, found] = await Promise.all([findMissingModel(bridge), findTarget(bridge, noteId)]);
		if (capture.phase !== "starting") return false;
		if (missing) {
			show(missing);
			return false;
		}
		const target = found ?? (await makeTargetNote(bridge));
		if (!target) {
			show(noTargetNotice());
			tell("The note picker could not be shown", bridge.showDictationNotePicker());
			return false;
		}
		const recordedNote = findRecordedNote();
		if (recordedNote !== null) {
			const place = target.noteId ?? (await bridge.takeDictationPlace().catch(() => null))?.noteId;
			if (capture.phase !== "starting") return false;
			if (place === recordedNote) {
				show(conversationNotice("inNote"));
				return false;
			}
		}
		if (!capture.isConversation) loadLanguageModel();
		capture.target = target;
		if (target.destination === "paste") tell("Nothing is ready to paste", bridge.capturePasteTarget());
		else if (!capture.isConversation) followAskedNote(capture, pressedAt);
		return true;
	};

	/**
	 * Whoever begins to speak now would speak to nobody. Words that a model still thinks about come as they were heard, and
	 * keep nobody waiting; nor does a server that hangs. Answers whether something else runs.
	 */
	const isRefused = (): boolean => {
		const { current } = audio;
		if (!current || !isBusyPhase(current.phase)) return false;
		if (current.isConversation) show(conversationNotice());
		else if (audio.getState().isProcessing) {
			const isStopDue = current.isStopDue;
			closeNotice(); // before the words arrive: this press wasn't meant for the text
			if (audio.hurry() && !isStopDue) return false;
			if (!isStopDue && current.isHanging && current.advance("overdue")) return false;
			if (!isStopDue) show(busyNotice());
		}
		return true;
	};
	const startRecording = async (noteId: number | null = null): Promise<boolean> => {
		if (isRefused()) return false;
		const capture = audio.begin();
		capture.isConversation = noteId !== null;
		capture.hold(closeNotice); // the main process takes the hotkey for a dictation until it hears otherwise
		// The overlay says "recording" from now on, and whoever changes their mind doesn't wait for the microphone.
		if (!capture.isConversation) {
			setCancelKey(() => bridge.registerCancelHotkey(resolveCancelHotkey(getSettings().cancelKey)));
			capture.hold(freeCancelKey);
		} else capture.hold(() => bridge.tellRecordingTrouble(null));
		try {
			if (!(await prepare(capture, noteId)) || !(await audio.startRecording(capture))) return false;
			onRecording(capture);
			return true;
		} finally {
			if (capture.phase === "starting") audio.cancelRecording(capture);
		}
	};
	const stopRecording = () => {
		const { current } = audio;
		const wasRecording = audio.getState().isRecording;
		const isStopped = audio.stopRecording();
		// As long as the computer is heard, the tone would be the others' too.
		const isUnheard =
			current?.isSystemAudioRecorded && Promise.all([current.released, current.leaveOthers()]);
		if (isStopped && wasRecording && !isOverheard()) void Promise.resolve(isUnheard).then(playStopCue);
		return isStopped;
	};
	const start = (noteId: number | null = null) => {
		startRecording(noteId).catch((error: unknown) =>
			logger.warn("Error in handleStart", { error: errorMessage(error) }, "groups"),
		);
	};

	// The keys are meant for a single sentence: a conversation that runs goes on.
	const holdKey = (noteId: number | null = null) => {
		if (noteId !== null) audio.current?.advance("overdue"); // a call doesn't wait for words that are on their way
		start(noteId);
	};
	const releaseKey = () => {
		const { current } = audio;
		if (!current || current.isConversation) return;
		stopRecording();
		current.isStopDue = false;
	};
	/** Means the same as holding it, or letting it go. */
	const pressKey = () => {
		const { isStarting, isRecording } = audio.getState();
		if ((isStarting || isRecording) && !audio.current?.isConversation) releaseKey();
		else holdKey();
	};
	const toggleListening = () => {
		const { current } = audio;
		if (current?.isConversation && isBusyPhase(current.phase)) stopRecording();
		else pressKey();
	};
	const endBesideConversation = () => {
		const { current } = audio;
		const recordedNote = findRecordedNote();
		if (!current || current.isConversation || recordedNote === null) return;
		if (current.target.noteId !== recordedNote || !stopRecording()) return;
		current.isStopDue = true; // its user will press the key only after the last word
		show(conversationNotice("inNote"));
	};

	return {
		store,
		startRecording,
		stopRecording,
		cancelRecording: () => audio.cancelRecording(),
		cancelProcessing: () => audio.cancelProcessing(),
		toggleListening,
		connect(onCommand) {
			audio.setCallbacks({
				onStateChange,
				onError,
				onTranscriptionComplete: (result, capture) => deliverDictation(result, capture, audio, show),
				onSystemAudio: announce,
				onSpeakersAdded: (text, capture) =>
					inBackground(logger, "Confirming a dictation", confirmLines(text, capture, bridge, show)),
				onWaiting: (stored) => inBackground(logger, "Storing a dictation later", onWaiting(stored)),
			});
			for (const clean of [closeNotice, freeCancelKey, hidePreview]) clean();
			warmUp();
			tell("Interrupted dictations could not be taken up", takeUpInterrupted());
			const follow =
				<T extends unknown[]>(command: (...about: T) => unknown) =>
				(...about: T) => {
					command(...about);
					onCommand();
				};
			const stops = [
				bridge.onToggleDictation(follow(pressKey)),
				bridge.onStartDictation(follow(holdKey)),
				bridge.onStopDictation(follow(releaseKey)),
				bridge.onStopRecording(follow(stopRecording)),
				bridge.answerKeepRecording(() => audio.keepRecording()),
				// Of a dictation that is being recognised, its own end tells.
				bridge.onNoAudioDetected(() => audio.current?.phase !== "processing" && show(noAudioNotice())),
				useRunningRecordings.subscribe(endBesideConversation),
				useSettingsStore.subscribe((now, before) => {
					// A line that waits tells its words to be spelled right each time it is opened anew.
					const isSame = audio.streaming.isOn(before) && now.customDictionary === before.customDictionary;
					if (audio.streaming.isOn(now) && !isSame) warmUp();
				}),
			];
			return () => {
				for (const stop of stops) stop();
				audio.cleanup();
				setDictationCaptureInFlight(false);
			};
		},
	};
}
