import { setTimeout as pause } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { settle } from "#utils/lib/settle.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import { isSameHearer, type SpeechHearer, whoHears } from "#utils/speech/whoHears.ts";
import { isUnreached } from "./outage.ts";
import type { Recognise } from "./recognise.ts";

const OFFLINE_MS = 30_000;
/**
 * After a login the network may come late, and after an update the engine has to be built anew. Later on, whoever isn't there
 * has left for good.
 */
const PATIENT_MS = 15 * 60_000;
const ON_THEIR_WAY = ["whisper_not_found", "model_not_found"];

interface InForceNeeds {
	recognise: Recognise;
	databaseManager: Pick<DatabaseManager, "getKeptSettings" | "getDictionary">;
	offlineMs?: number;
}

/**
 * Who hears the user now, for work that outlives a change of the settings: queued recordings, conversations and what
 * listens to them. Whoever was left gets nothing more.
 */
export class SpeechInForce {
	private readonly followers = new Set<() => void>();
	private readonly startedAt = performance.now();
	private latest: SpeechHearer;

	constructor(private readonly needs: InForceNeeds) {
		this.latest = this._find();
	}

	/** Answers how to stop following. */
	onChange(follow: () => void): () => void {
		this.followers.add(follow);
		return () => void this.followers.delete(follow);
	}
	/** The windows have told their settings. */
	look(): void {
		const now = this._find();
		const isSame = isSameHearer(now, this.latest);
		this.latest = now;
		if (isSame) return;
		for (const follow of this.followers) follow();
	}

	/** Whether a service that hears while somebody speaks may go on. The account's cloud has several of them. */
	isListening(service: string): boolean {
		const { provider } = this._find();
		return provider === "orvasi" || service === `${provider}-realtime`;
	}
	private _find(): SpeechHearer {
		return whoHears(this.needs.databaseManager.getKeptSettings());
	}

	/** What was meant for this computer stays here; anything else goes to whoever hears now, also from its middle on. */
	recognise: Recognise = async (audio, asked, work) => {
		for (;;) {
			const hearer = this._isLeft(asked) ? this._find() : asked.hearer;
			const initialPrompt = work.isPiece ? this._stillKnown(asked.initialPrompt) : asked.initialPrompt;
			const choice = { ...asked, hearer, initialPrompt };
			const left = new AbortController();
			const stop = this.onChange(() => this._isLeft(choice) && left.abort());
			const signal = work.signal ? AbortSignal.any([work.signal, left.signal]) : left.signal;
			try {
				const answer = await this.needs.recognise(audio, choice, { ...work, signal });
				if (answer.success || !left.signal.aborted) return answer;
			} catch (error) {
				const isEarly = work.onOffline && performance.now() < this.startedAt + PATIENT_MS;
				const isMissing = isUnreached(error) || ON_THEIR_WAY.includes(errorCode(error) ?? "");
				const mayWait = isEarly && isMissing;
				if (work.signal?.aborted || !(left.signal.aborted || mayWait)) throw error;
				if (!mayWait) continue;
				await work.onOffline?.(settle(pause(this.needs.offlineMs ?? OFFLINE_MS, undefined, { signal })));
			} finally {
				stop();
			}
		}
	};
	/** Recordings keep the words to be spelled right, also one that has been taken out of the dictionary since. */
	private _stillKnown(words?: string): string | undefined {
		if (!words) return undefined;
		const known = attempt(
			debugLogger,
			"No words to be spelled right",
			this.needs.databaseManager.getDictionary,
		);
		const isKnown = (word: string) => Array.isArray(known) && known.includes(word);
		return words.split(", ").filter(isKnown).join(", ") || undefined;
	}
	private _isLeft({ hearer }: SpeechChoice): boolean {
		return hearer.provider !== "local" && !isSameHearer(hearer, this._find());
	}
}
