import { randomBytes } from "node:crypto";
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { getSafeTempDir } from "#helpers/app/processes/safeTempDir.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { isUnreached, Outage } from "#helpers/speech/outage.ts";
import type { HeardSpeech } from "#types/speech.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { assembleChunkedTranscript, type ChunkOutcome } from "#utils/speech/chunkedTranscript.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import type { AudioFile } from "#utils/speech/speechForm.ts";
import { ServiceFailure } from "#utils/speech/speechReply.ts";

const PIECE_SECONDS = 240;
const AT_ONCE = 5;
/** Each attempt uploads the piece again. */
const RETRIES = 1;
const RETRY_DELAY_MS = 750;
/** Services count requests by the minute, and an hour has more pieces than they take in one. */
const LONGEST_WAIT_MS = 180_000;
/** Every other piece would meet the same answer. */
const FINAL_CODES = ["AUTH_EXPIRED", "INVALID_KEY"];
/** It took the sound and said nothing for five minutes. */
const SILENT_CODE = "UND_ERR_HEADERS_TIMEOUT";
const scope = "transcription";

export interface PiecesWork<Reply extends HeardSpeech> {
	/** Fails with the code for "no speech" where nobody speaks. */
	send: (file: AudioFile, signal: AbortSignal) => Promise<Reply>;
	signal?: AbortSignal;
	onProgress?: (done: number, total: number) => void;
	/** Pieces that are on their way together. */
	atOnce?: number;
	log?: Pick<Log, "warn">;
}
export interface PiecesResult<Reply> {
	text: string;
	/** Of the pieces with speech, in the order they play. */
	replies: Reply[];
	/** Lost pieces have their places marked in the text. */
	incomplete?: true;
	warning?: string;
}

/** Recognises a recording in pieces, a few at once. A lost piece costs its own words only. */
export async function recognisePieces<Reply extends HeardSpeech>(
	pieces: readonly (() => Promise<AudioFile>)[],
	{ send, signal, onProgress, atOnce = AT_ONCE, log = debugLogger }: PiecesWork<Reply>,
): Promise<PiecesResult<Reply>> {
	const ending = new AbortController();
	const anyEnd = signal ? AbortSignal.any([signal, ending.signal]) : ending.signal;
	const outcomes: ((ChunkOutcome & { reply?: Reply }) | undefined)[] = pieces.map(() => undefined);
	let done = 0;
	let next = 0;
	let loss: unknown;
	let silences = 0;
	let hasAnswered = false;
	const isDead = (code: string | undefined) => code === SILENT_CODE && !hasAnswered;
	const outage = new Outage();

	const recognise = async (read: () => Promise<AudioFile>) => {
		const file = await read();
		let retries = 0;
		let waitedMs = 0;
		for (;;) {
			if (anyEnd.aborted) throw new Error("Transcription cancelled");
			try {
				const reply = await send(file, anyEnd);
				outage.end();
				silences = 0;
				hasAnswered = true;
				return { status: reply.text.trim() ? "ok" : "empty", text: reply.text, reply } as const;
			} catch (error) {
				const code = errorCode(error);
				if (code === NO_SPEECH_CODE) return { status: "empty" } as const;
				if (await outage.mayEnd(error, anyEnd)) continue;
				const pauseMs = error instanceof ServiceFailure ? error.pauseMs : 0;
				waitedMs += pauseMs;
				const isLost = pauseMs > 0 ? waitedMs > LONGEST_WAIT_MS : isDead(code) || retries++ >= RETRIES;
				if (anyEnd.aborted || FINAL_CODES.includes(code ?? "") || isLost) throw error;
				log.warn("A piece of a recording is sent again", { error: errorMessage(error), code }, scope);
				await sleep(pauseMs || RETRY_DELAY_MS, undefined, { signal: anyEnd });
			}
		}
	};
	const work = async () => {
		for (let read = pieces[next]; read; read = pieces[next]) {
			const index = next++;
			try {
				outcomes[index] = await recognise(read);
				onProgress?.(++done, pieces.length);
			} catch (error) {
				const code = errorCode(error);
				if (anyEnd.aborted || FINAL_CODES.includes(code ?? "")) throw error;
				outcomes[index] = { status: "failed" };
				loss = error;
				const isHanging = code === SILENT_CODE && ++silences > 1;
				const isNobodyThere = isUnreached(error) && !hasAnswered;
				if (isDead(code) || isHanging || isNobodyThere) next = pieces.length; // the others would take hours
				log.warn("A piece of a recording is lost", { index, error: errorMessage(error), code }, scope);
			}
		}
	};
	onProgress?.(0, pieces.length);
	try {
		await Promise.all(Array.from({ length: atOnce }, work));
	} catch (error) {
		ending.abort(); // what is still on its way is of no use
		throw error;
	}

	const { failedChunks, totalChunks, okChunks, complete, text } = assembleChunkedTranscript(
		outcomes,
		i18nMain.t("transcript.gap.notTranscribed"),
	);
	if (okChunks === 0) {
		// Who knows what was said there.
		if (!complete) {
			const message = `All chunks failed to transcribe: ${errorMessage(loss)}`;
			throw Object.assign(new Error(message), { code: errorCode(loss) });
		}
		throw Object.assign(new Error("No speech detected in audio"), { code: NO_SPEECH_CODE });
	}
	const replies = outcomes.flatMap((outcome) => (outcome?.reply ? [outcome.reply] : []));
	const isCutOff = replies.some((reply) => reply.incomplete);
	if (complete) return { text, replies, ...(isCutOff && { incomplete: true }) };
	log.warn("Chunked transcription is incomplete", { failedChunks, totalChunks }, scope);
	return { text, replies, incomplete: true, warning: `${failedChunks} of ${totalChunks} chunks failed` };
}

/** Cuts a recording on the disk, so that a long one never lies in memory. */
export async function recogniseSplit<Reply extends HeardSpeech>(
	audio: Uint8Array | string,
	ffmpegUtils: Pick<FFmpegUtils, "splitAudioFile">,
	work: PiecesWork<Reply>,
): Promise<PiecesResult<Reply>> {
	const job = `${Date.now()}-${randomBytes(4).toString("hex")}`;
	const folder = join(getSafeTempDir(), `corvalen-chunks-${job}`);
	const written = typeof audio === "string" ? null : join(getSafeTempDir(), `corvalen-audio-${job}.webm`);
	try {
		if (written) await writeFile(written, audio, { mode: 0o600 });
		await mkdir(folder, { mode: 0o700 });
		const { signal } = work;
		const files = await ffmpegUtils.splitAudioFile(written ?? (audio as string), folder, {
			segmentDuration: PIECE_SECONDS,
			signal,
		});
		const readers = files.map((path) => async () => ({
			bytes: await readFile(path),
			name: basename(path),
			mime: "audio/mpeg",
		}));
		return await recognisePieces(readers, work);
	} finally {
		if (written) await rm(written, { force: true }).catch(() => {});
		await rm(folder, { recursive: true, force: true }).catch((error: unknown) =>
			(work.log ?? debugLogger).warn("Failed to cleanup chunk dir", { error: errorMessage(error) }, scope),
		);
	}
}
