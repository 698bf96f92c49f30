import type { EngineNeeds } from "#helpers/app/processes/engineProcess.ts";
import type { Running } from "#helpers/app/running.ts";
import type { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import type { ShellApp } from "#types/shell.ts";
import { LocalEmbeddings } from "./localEmbeddings.ts";
import { OnnxWorkerClient, onnxProgram } from "./onnxWorkerClient.ts";
import { QdrantManager } from "./qdrantManager.ts";
import type { VectorIndex } from "./vectorIndex.ts";

interface IndexNeeds extends EngineNeeds {
	app: Pick<ShellApp, "appPath" | "dataPath" | "resourcesPath">;
	downloadRegistry: Pick<DownloadRegistry, "runDownload">;
	running: Pick<Running, "own">;
}

/** What the index works with. Nothing switches it on yet, so that this module isn't even loaded. */
export function makeIndexParts({ app, downloadRegistry, running, pidFile, log }: IndexNeeds) {
	const worker = running.own(
		new OnnxWorkerClient({ program: onnxProgram(app), dataPath: app.dataPath, log }),
		{ stopServer: ["onnx", (client) => client.stop()] },
	);
	const localEmbeddings = new LocalEmbeddings({ app, worker, downloadRegistry });
	const qdrantManager = running.own(new QdrantManager({ app, pidFile, log }), {
		stopServer: ["qdrant", (server) => server.stop()],
		wipe: { "Vector index": (server) => server.deleteData() }, // new notes get the old ones' numbers
	});
	return { worker, localEmbeddings, qdrantManager };
}

/** Switches search by meaning on. The first time it fetches 86 MB of model. */
export async function startVectorIndex(
	vectorIndex: VectorIndex,
	{ localEmbeddings, qdrantManager }: Omit<ReturnType<typeof makeIndexParts>, "worker">,
): Promise<void> {
	await localEmbeddings.downloadModel();
	await qdrantManager.start();
	vectorIndex.init({ server: qdrantManager, embeddings: localEmbeddings });
	await vectorIndex.ensureCollection();
	await vectorIndex.ensureConversationChunksCollection();
}
