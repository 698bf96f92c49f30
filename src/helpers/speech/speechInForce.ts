import { setTimeout as pause } from "node:timers/promises";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { settle } from "#utils/lib/settle.ts";
import { speechChoice } from "#utils/speech/speechChoice.ts";
import { canHear, isSameHearer, type SpeechHearer, whoHears } from "#utils/speech/whoHears.ts";
import { isUnreached } from "./outage.ts";
import type { Recognise, SpeechChoice } from "./recognise.ts";

const OFFLINE_MS = 30_000;
/**
 * After a login the network may come late, and after an update the engine has to be built anew. Later on, whoever isn't there
 * has left for good.
 */
const PATIENT_MS = 15 * 60_000;
const ON_THEIR_WAY = ["whisper_not_found", "model_not_found"];
/** Arrow keys lead past services on the way to another one. Whoever stays for so long is chosen. */
const PASSING_MS = 1000;
/** Who then has to choose one of its models reads for a while. */
const READING_MS = 120_000;

interface InForceNeeds {
	recognise: Recognise;
	databaseManager: Pick<DatabaseManager, "getKeptSettings">;
	offlineMs?: number;
	passingMs?: number;
}

/**
 * Who hears the user now, for work that outlives a change of the settings: queued recordings, conversations and what
 * listens to them. Whoever was left gets nothing more.
 */
export class SpeechInForce {
	private readonly followers = new Set<() => void>();
	private readonly startedAt = performance.now();
	private latest: SpeechHearer;
	private changedAt = Number.NEGATIVE_INFINITY;

	constructor(private readonly needs: InForceNeeds) {
		this.latest = this.find();
	}

	/** Answers how to stop following. */
	onChange(follow: () => void): () => void {
		this.followers.add(follow);
		return () => void this.followers.delete(follow);
	}
	/** The windows have told their settings. */
	look(): void {
		const now = this.find();
		const isSame = isSameHearer(now, this.latest);
		this.latest = now;
		if (isSame) return;
		this.changedAt = performance.now();
		for (const follow of this.followers) follow();
	}

	/** Whether a service that hears while somebody speaks may go on. The account's cloud has several of them. */
	isListening(service: string): boolean {
		const { provider } = this.find();
		return provider === "orvasi" || service === `${provider}-realtime`;
	}
	private find(): SpeechHearer {
		return whoHears(this.settings());
	}
	private settings() {
		return { ...this.needs.databaseManager.getKeptSettings(), isSignedIn: true }; // the cloud says if that isn't so
	}

	/** What was meant for this computer stays here; anything else goes to whoever hears now, also from its middle on. */
	recognise: Recognise = async (audio, asked, work) => {
		const { language, initialPrompt } = asked;
		for (;;) {
			if (this.isLeft(asked)) await this.untilChosen(work.signal);
			const choice = this.isLeft(asked)
				? { ...speechChoice(this.settings()), language, initialPrompt }
				: asked;
			const left = new AbortController();
			const stop = this.onChange(() => this.isLeft(choice) && left.abort());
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
	private async untilChosen(signal?: AbortSignal): Promise<void> {
		const { passingMs = PASSING_MS } = this.needs;
		const isChosen = () =>
			performance.now() >= this.changedAt + (canHear(this.latest) ? passingMs : READING_MS);
		while (!isChosen()) await pause(passingMs, undefined, { signal });
	}
	private isLeft({ route, service = {} }: SpeechChoice): boolean {
		if (route === "whisper" || route === "parakeet") return false;
		const isAccount = route === "account";
		const asked = whoHears({
			...service,
			useLocalWhisper: false,
			localTranscriptionProvider: "whisper",
			cloudTranscriptionProvider: service.cloudTranscriptionProvider ?? "",
			cloudTranscriptionMode: isAccount ? "orvasi" : "byok",
			isSignedIn: isAccount,
		});
		return !isSameHearer(asked, this.find());
	}
}
