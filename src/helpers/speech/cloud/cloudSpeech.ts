/*
 * Sends a recording to `/api/transcribe` and turns each answer into a text with a report, or into
 * an error that may carry a code. `transcribe` checks address and sign-in first, then posts the
 * recording whole or has `recogniseSplit` cut it and post the pieces through the same `send`. Both
 * ways give the same shape of result, and `joinReports` can make one report of its replies.
 */
import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";
import { getApiUrl } from "#helpers/account/cloudAddresses.ts";
import { findCloudRefusal } from "#helpers/account/cloudRequest.ts";
import { RUN_ID } from "#helpers/account/runId.ts";
import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { ShellApp } from "#types/shell.ts";
import type { CloudSttReport } from "#types/speech.ts";
import { audioFileOf, audioMimeOf, isJoined } from "#utils/speech/audioType.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import type { AudioFile } from "#utils/speech/speechForm.ts";
import { postMultipart } from "./postMultipart.ts";
import { type PiecesResult, recogniseSplit } from "./recognisePieces.ts";

/** A larger recording goes in pieces. */
export const CLOUD_INLINE_LIMIT = 4 * 1024 * 1024;

/** What a recording is sent for, with the fields that go along, in their order. */
const FORMS = {
	dictation: [
		"language",
		"prompt",
		"sendLogs",
		"clientType",
		"appVersion",
		"clientVersion",
		"sessionId",
		"clientTranscriptionId",
	],
	file_upload: ["source", "clientType", "appVersion", "clientVersion", "sessionId"],
	batch_recording: ["source", "clientType", "appVersion", "sessionId", "language"],
	retranscribe: ["language", "clientType", "appVersion", "sessionId", "source"],
} as const;
/**
 * The purpose picks the list in `FORMS` and is also the value sent as `source` where that list
 * names it.
 */
export type CloudPurpose = keyof typeof FORMS;

export interface CloudReply extends CloudSttReport {
	text: string;
}
interface CloudSpeechNeeds {
	tokenStore: Pick<TokenStore, "get">;
	app: Pick<ShellApp, "version">;
	ffmpeg: Pick<FFmpegUtils, "splitAudioFile">;
	getUrl?: () => string;
}
interface CloudWork {
	purpose: CloudPurpose;
	/**
	 * A field that `FORMS` doesn't list for the purpose is dropped: a `prompt` given with
	 * "retranscribe" is not sent.
	 */
	fields?: Partial<Record<"language" | "prompt" | "sendLogs" | "clientTranscriptionId", string>>;
	signal?: AbortSignal;
	/** Not called for a recording that goes in one piece; 0 of 0 while it is being cut. */
	onProgress?: (done: number, total: number) => void;
}

/**
 * Without a code the error gets no `code` property at all.
 */
const failure = (message: string, code?: string) => Object.assign(new Error(message), code && { code });

/** What an answer of `/api/transcribe` means. */
export function interpretTranscribeResponse(status: number, reply: unknown): CloudReply {
	// A reply that is no object counts as an empty one, so null with status 200 gives an empty
	// text instead of a TypeError. `error` and `code` are split off to stay out of the report.
	const { error, code, ...report } = (reply instanceof Object ? reply : {}) as Record<string, unknown>;
	const said = typeof error === "string" ? error : "";
	const refusal = findCloudRefusal({ status });
	if (refusal) throw failure(refusal.error, refusal.code);
	// The code has to survive here: `recognisePieces` counts a piece that fails with it as empty,
	// and would otherwise send it again and then mark it as lost.
	if (status === 422 && code === NO_SPEECH_CODE) throw failure(said || "No speech detected in audio", code);
	if (status !== 200) throw failure(said || `API error: ${status}`);
	return { ...report, text: typeof report.text === "string" ? report.text : "" };
}

/** Speech recognition by the maker's cloud, under the account that is signed in. */
export class CloudSpeech {
	constructor(private readonly needs: CloudSpeechNeeds) {}

	/** Empty: there is no cloud, and nothing is sent anywhere. */
	getUrl(): string {
		return (this.needs.getUrl ?? getApiUrl)();
	}
	/** Null: nobody is signed in. */
	getAuthHeader(): Record<string, string> | null {
		// Read at each call, so a new sign-in counts from the next recording on.
		const token = this.needs.tokenStore.get();
		return token ? { Authorization: `Bearer ${token}` } : null;
	}

	/** Takes a recording or the path of its file. */
	async transcribe(audio: Uint8Array | string, work: CloudWork): Promise<PiecesResult<CloudReply>> {
		const base = this.getUrl();
		if (!base) throw new Error("Corvalen API URL not configured");
		const headers = this.getAuthHeader();
		if (!headers) throw new Error("Not authenticated");
		const fields = this._fieldsFor(work);
		// All pieces share the fields and the header that were read at the start. The signal is a
		// parameter because `recognisePieces` passes one of its own, which also fires when another
		// piece fails for good.
		const send = async (file: AudioFile, signal?: AbortSignal) => {
			const { status, reply } = await postMultipart(`${base}/api/transcribe`, file, fields, {
				headers,
				signal,
			});
			return interpretTranscribeResponse(status, reply);
		};
		const size = typeof audio === "string" ? (await stat(audio)).size : audio.length;
		// Exactly 4,194,304 bytes still go whole; one more and the recording is cut. Bytes in
		// memory for which `isJoined` holds are cut at any size, while a file is judged by its
		// size alone.
		if (size > CLOUD_INLINE_LIMIT || (typeof audio !== "string" && isJoined(audio))) {
			work.onProgress?.(0, 0);
			return recogniseSplit(audio, this.needs.ffmpeg, { ...work, send });
		}
		const file = typeof audio === "string" ? await readAudioFile(audio) : audioFileOf(audio);
		const reply = await send(file, work.signal);
		return { text: reply.text, replies: [reply] };
	}

	private _fieldsFor({ purpose, fields }: CloudWork): [string, string | undefined][] {
		const { version } = this.needs.app;
		const about = { clientType: "desktop", appVersion: version, clientVersion: version, sessionId: RUN_ID };
		// Later entries win, so a caller's field replaces a default of the same name. The list in
		// `FORMS` then sets choice and order; a name without a value stays as a pair with
		// undefined, such as ["language", undefined] at the head of a dictation.
		const values: Record<string, string | undefined> = { source: purpose, ...about, ...fields };
		return FORMS[purpose].map((name) => [name, values[name]]);
	}
}

const readAudioFile = async (path: string): Promise<AudioFile> => ({
	bytes: await readFile(path),
	name: basename(path),
	mime: audioMimeOf(path),
});

/** What several answers say of one recording. */
export function joinReports(replies: readonly CloudReply[]): CloudSttReport {
	const { sttProvider, sttModel, sttLanguage } = replies.at(-1) ?? {};
	// A single reply keeps a missing number as undefined. With several, a missing one counts as 0:
	// 1200, undefined and 800 ms make 2000. No replies at all give 0.
	const sum = (name: "sttProcessingMs" | "sttWordCount" | "audioDurationMs") =>
		replies.length === 1 ? replies[0]?.[name] : replies.reduce((all, reply) => all + (reply[name] ?? 0), 0);
	return {
		sttProvider,
		sttModel,
		sttLanguage,
		sttProcessingMs: sum("sttProcessingMs"),
		sttWordCount: sum("sttWordCount"),
		audioDurationMs: sum("audioDurationMs"),
	};
}
