/** What the application and its model process say to each other. */
export interface OnnxMethods {
	ping(payload: object): { ok: true; sessions: { speaker: boolean; text: boolean } };
	"text.load"(payload: { modelDir: string }): { ok: true };
	"text.embed"(payload: { text: string }): { embedding: number[] };
	"speaker.load"(payload: { modelPath: string }): { ok: true };
	/** Samples of 32 bits, 16,000 in a second. */
	"speaker.extract"(payload: { samplesBuffer: ArrayBuffer }): { embedding: number[] | null };
	shutdown(payload: object): { ok: true };
}
export type OnnxMethod = keyof OnnxMethods;

export interface OnnxRequest {
	/** 0 for the last one, whose answer nobody waits for. */
	id: number;
	method: string;
	payload?: object;
}
export type OnnxReply =
	{ id: number; result: unknown; error?: undefined } | { id: number; error: { message: string } };
