/*
 * Hands a recording to the account's cloud, with its language as the one form field, and turns the
 * reply into the answer that each speech route gives.
 */
import type { CloudSpeech } from "#helpers/speech/cloud/cloudSpeech.ts";
import type { SpeechRoute } from "#helpers/speech/recognise.ts";

export interface AccountNeeds {
	cloudSpeech: Pick<CloudSpeech, "transcribe">;
}

/** The maker's cloud, under the user's account. */
export const accountRoute =
	({ cloudSpeech }: AccountNeeds): SpeechRoute =>
	async (audio, { language }, { isPiece, signal, onProgress }) => {
		const purpose = isPiece ? "batch_recording" : "retranscribe";
		const work = { purpose, fields: { language }, signal, onProgress } as const;
		const { text, incomplete } = await cloudSpeech.transcribe(audio, work);
		// `incomplete` is left out altogether unless it is truthy.
		return { success: true, text, provider: "orvasi", model: "cloud", ...(incomplete && { incomplete }) };
	};
