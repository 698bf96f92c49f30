import { appendFileSync, mkdirSync } from "node:fs";
import { dirname } from "node:path";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { OnnxMethods, OnnxReply, OnnxRequest } from "./onnxMessages.ts";
import { THREADS } from "./openModel.ts";
import { SpeakerEmbedding } from "./speakerEmbedding.ts";
import { TextEmbedding } from "./textEmbedding.ts";

const logFile = process.env.CORVALEN_ONNX_WORKER_LOG;

function log(level: "info" | "error" | "fatal", message: string, more: object = {}): void {
	if (!logFile) return;
	const line = { ts: new Date().toISOString(), level, pid: process.pid, message, ...more };
	try {
		mkdirSync(dirname(logFile), { recursive: true });
		appendFileSync(logFile, `${JSON.stringify(line)}\n`);
	} catch {
		// It works as well without a log.
	}
}
const detailsOf = (error: unknown) => ({
	error: errorMessage(error),
	stack: error instanceof Error ? error.stack : undefined,
});
for (const event of ["uncaughtException", "unhandledRejection"] as const)
	process.on(event, (error: unknown) => {
		const details = detailsOf(error);
		log("fatal", event, details);
		process.stderr.write(`onnx worker ${event}: ${details.stack ?? details.error}\n`);
		process.exit(1);
	});

const text = new TextEmbedding();
const speaker = new SpeakerEmbedding();
type Methods = {
	[M in keyof OnnxMethods]: (
		...payload: Parameters<OnnxMethods[M]>
	) => ReturnType<OnnxMethods[M]> | Promise<ReturnType<OnnxMethods[M]>>;
};
const methods: Methods = {
	ping: () => ({ ok: true, sessions: { speaker: speaker.isLoaded, text: text.isLoaded } }),
	"text.load": async ({ modelDir }) => {
		await text.load(modelDir);
		log("info", "text session loaded", { modelDir });
		return { ok: true };
	},
	"text.embed": async ({ text: words }) => ({ embedding: await text.embed(words) }),
	"speaker.load": async ({ modelPath }) => {
		await speaker.load(modelPath);
		log("info", "speaker session loaded", { modelPath });
		return { ok: true };
	},
	"speaker.extract": async ({ samplesBuffer }) => ({ embedding: await speaker.extract(samplesBuffer) }),
	shutdown: () => {
		log("info", "shutdown requested");
		return { ok: true };
	},
};

async function dispatch({ id, method, payload = {} }: OnnxRequest): Promise<OnnxReply> {
	if (!Object.hasOwn(methods, method)) return { id, error: { message: `unknown method: ${method}` } };
	try {
		return { id, result: await methods[method as keyof Methods](payload as never) };
	} catch (error) {
		log("error", "handler threw", { method, ...detailsOf(error) });
		return { id, error: { message: errorMessage(error) } };
	}
}

if (!process.send) {
	process.stderr.write("onnx worker: the channel to its parent is missing\n");
	process.exit(1);
}
process.on("message", (request: OnnxRequest) => {
	void dispatch(request).then((reply) => {
		process.send?.(reply, () => {
			if (request.method === "shutdown") process.exit(0);
		});
	});
});
process.on("disconnect", () => {
	log("info", "port closed");
	process.exit(0);
});
log("info", "worker boot", { threads: THREADS });
