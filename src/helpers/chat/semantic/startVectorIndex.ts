import type { LocalEmbeddings } from "./localEmbeddings.ts";
import type { QdrantManager } from "./qdrantManager.ts";
import type { VectorIndex } from "./vectorIndex.ts";

/** Switches search by meaning on. The first time it fetches 86 MB of model. */
export async function startVectorIndex({
	vectorIndex,
	localEmbeddings,
	qdrantManager,
}: {
	vectorIndex: VectorIndex;
	localEmbeddings: Pick<LocalEmbeddings, "downloadModel">;
	qdrantManager: QdrantManager;
}): Promise<void> {
	await localEmbeddings.downloadModel();
	await qdrantManager.start();
	vectorIndex.init(qdrantManager);
	await vectorIndex.ensureCollection();
	await vectorIndex.ensureConversationChunksCollection();
}
