import { i18n } from "#renderer/app/i18n.ts";
import { selectVoiceForLocale, speechLimitMs } from "#utils/meetings/spokenNoticePolicy.ts";

const VOICES_READY_TIMEOUT_MS = 3000;

type SpeakResult = "spoken" | "timeout" | "cancelled" | "error";

/** Once for each window: a system without any would make each recording wait. */
let voicesCame: Promise<void> | undefined;
/** The system needs seconds for its list, so that whoever will speak asks for it in good time. */
export async function getVoicesReady(): Promise<SpeechSynthesisVoice[]> {
	const { speechSynthesis: speech } = window;
	if (!speech) return [];
	if (speech.getVoices().length === 0) {
		voicesCame ??= new Promise<void>((resolve) => {
			speech.addEventListener("voiceschanged", () => resolve(), { once: true });
			setTimeout(resolve, VOICES_READY_TIMEOUT_MS);
		});
		await voicesCame;
	}
	return speech.getVoices();
}

/** Null without a voice for the user's language. */
export async function findUtterance(text: string): Promise<SpeechSynthesisUtterance | null> {
	const voice = selectVoiceForLocale(await getVoicesReady(), i18n.language || "en");
	if (!voice) return null;
	const utterance = new SpeechSynthesisUtterance(text);
	utterance.voice = voice;
	utterance.lang = voice.lang; // some engines go by this alone
	return utterance;
}

/** Resolves at the latest when its time is over: not every engine says that it has ended. */
export function speak(utterance: SpeechSynthesisUtterance, signal?: AbortSignal): Promise<SpeakResult> {
	const { speechSynthesis: speech } = window;
	const spoken = new Promise<SpeakResult>((resolve) => {
		let timer: ReturnType<typeof setTimeout> | undefined;
		const limit = () => {
			clearTimeout(timer);
			timer = setTimeout(() => resolve("timeout"), speechLimitMs(utterance.text));
		};
		limit();
		utterance.onstart = limit; // another voice may have been speaking until then
		utterance.onend = () => resolve("spoken");
		utterance.onerror = () => resolve("error");
		signal?.addEventListener("abort", () => resolve("cancelled"), { once: true });
	});
	speech.resume(); // a cancelled one may have left it paused
	speech.speak(utterance);
	return spoken.finally(() => speech.cancel());
}
