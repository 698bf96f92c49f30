import type { AgentMessageItem, ConversationWithMessages } from "#types/chat.ts";
import type { NoteItem } from "#types/store.ts";
import { chunkConversation, noteEmbedText } from "#utils/chat/conversationChunker.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { LocalEmbeddings } from "./localEmbeddings.ts";
import type { QdrantManager } from "./qdrantManager.ts";

const NOTES = "notes";
const CHUNKS = "conversation_chunks";
const VECTORS = { size: 384, distance: "Cosine" };
const BATCH_SIZE = 50;
/** Each conversation has so many numbers for its chunks. Of a longer one the beginning is found. */
const MAX_CHUNKS = 1000;
/** Below it a hit only looks like one. */
const MIN_CONVERSATION_SCORE = 0.3;
const scope = "embeddings";

interface Parts {
	server: Pick<QdrantManager, "request">;
	embeddings: Pick<LocalEmbeddings, "embedText" | "embedTexts">;
}
type EmbeddedNote = Pick<NoteItem, "id" | "title" | "content" | "enhanced_content">;
interface EmbeddedConversation extends Pick<ConversationWithMessages, "id" | "title"> {
	messages: readonly Pick<AgentMessageItem, "role" | "content">[];
}
type OnProgress = (done: number, total: number) => void;
interface Point {
	id: number;
	vector: number[];
	payload: { conversation_id?: number; chunk_index?: number };
}
interface Hit {
	id: number;
	score: number;
	payload?: Point["payload"];
}

const embedTextOf = (note: EmbeddedNote): string =>
	noteEmbedText(note.title, note.content, note.enhanced_content);
const batchesOf = <T>(all: readonly T[]): T[][] =>
	Array.from({ length: Math.ceil(all.length / BATCH_SIZE) }, (_, at) =>
		all.slice(at * BATCH_SIZE, (at + 1) * BATCH_SIZE),
	);

/**
 * Finds notes and chats by what they mean. Until it is ready everything finds nothing and changes nothing, and nothing
 * ever fails: whoever searches has words to go by as well.
 */
export class VectorIndex {
	private parts: Parts | null = null;
	/** Changes wait for each other: else an older text could arrive last, or a note after its deletion. */
	private lastChange: Promise<void> = Promise.resolve();

	constructor(private readonly log: Log) {}

	/** Ready from now on. */
	init(parts: Parts): void {
		this.parts = parts;
	}
	isReady(): boolean {
		return this.parts !== null;
	}

	ensureCollection(): Promise<void> {
		return this._ensure(NOTES, "Failed to create Qdrant collection");
	}
	ensureConversationChunksCollection(): Promise<void> {
		return this._ensure(CHUNKS, "Failed to create conversation_chunks collection");
	}

	upsertNote(note: EmbeddedNote): Promise<void> {
		return this._change("Vector index upsert failed", async ({ server, embeddings }) => {
			const vector = await embeddings.embedText(embedTextOf(note));
			await upsert(server, NOTES, [{ id: note.id, vector: [...vector], payload: {} }]);
		});
	}
	deleteNote(id: number): Promise<void> {
		return this._change("Vector index delete failed", ({ server }) =>
			remove(server, NOTES, { points: [id] }),
		);
	}

	/** Progress counts the notes of failed batches, too. */
	reindexAll(notes: readonly EmbeddedNote[], onProgress: OnProgress = () => {}): Promise<void> {
		return this._change("Vector reindex failed", async ({ server, embeddings }) => {
			for (const [at, batch] of batchesOf(notes).entries()) {
				await this._attempt("Vector reindex batch failed", { offset: at * BATCH_SIZE }, async () => {
					const vectors = await embeddings.embedTexts(batch.map(embedTextOf));
					const points = batch.map(({ id }, index) => ({
						id,
						vector: [...(vectors[index] ?? [])],
						payload: {},
					}));
					await upsert(server, NOTES, points);
				});
				onProgress(Math.min((at + 1) * BATCH_SIZE, notes.length), notes.length);
			}
		});
	}

	/** The nearest first. */
	search(query: string, limit = 5): Promise<{ noteId: number; score: number }[]> {
		return this._search("Vector search failed", NOTES, query, limit, (hits) =>
			hits.map(({ id, score }) => ({ noteId: id, score })),
		);
	}

	upsertConversationChunks(conversation: EmbeddedConversation): Promise<void> {
		return this._change("Conversation chunks upsert failed", async (parts) => {
			await remove(parts.server, CHUNKS, chunksOf(conversation.id));
			await storeChunks(parts, conversation);
		});
	}
	deleteConversationChunks(id: number): Promise<void> {
		return this._change("Conversation chunks delete failed", ({ server }) =>
			remove(server, CHUNKS, chunksOf(id)),
		);
	}
	reindexAllConversations(
		conversations: readonly EmbeddedConversation[],
		onProgress: OnProgress = () => {},
	): Promise<void> {
		return this._change("Conversations reindex failed", async (parts) => {
			for (const [at, batch] of batchesOf(conversations).entries()) {
				for (const conversation of batch)
					await this._attempt("Conversation reindex failed", { id: conversation.id }, () =>
						storeChunks(parts, conversation),
					);
				onProgress(Math.min((at + 1) * BATCH_SIZE, conversations.length), conversations.length);
			}
		});
	}

	/** Each by its nearest chunk. */
	searchConversations(query: string, limit = 10): Promise<{ conversationId: number; score: number }[]> {
		return this._search("Conversation search failed", CHUNKS, query, 3 * limit, (hits) => {
			const scores = new Map<number, number>();
			for (const { score, payload } of hits) {
				const id = payload?.conversation_id;
				if (id === undefined || score < MIN_CONVERSATION_SCORE) continue;
				scores.set(id, Math.max(score, scores.get(id) ?? 0));
			}
			return Array.from(scores, ([conversationId, score]) => ({ conversationId, score }))
				.sort((a, b) => b.score - a.score)
				.slice(0, limit);
		});
	}

	private async _ensure(name: string, failure: string): Promise<void> {
		if (!this.parts) return;
		const { server } = this.parts;
		const path = `/collections/${name}`;
		try {
			await server.request("GET", path).catch(() => server.request("PUT", path, { vectors: VECTORS }));
		} catch (error) {
			this.log.error(failure, errorMessage(error), scope);
		}
	}
	private _change(failure: string, run: (parts: Parts) => Promise<unknown>): Promise<void> {
		const { parts } = this;
		if (!parts) return Promise.resolve();
		this.lastChange = this.lastChange.then(() => this._attempt(failure, {}, () => run(parts)));
		return this.lastChange;
	}
	private async _attempt(failure: string, about: object, run: () => Promise<unknown>): Promise<void> {
		try {
			await run();
		} catch (error) {
			this.log.debug(failure, { ...about, error: errorMessage(error) }, scope);
		}
	}
	private async _search<T>(
		failure: string,
		collection: string,
		query: string,
		limit: number,
		read: (hits: Hit[]) => T[],
	): Promise<T[]> {
		let found: T[] = [];
		await this._attempt(failure, {}, async () => {
			if (!this.parts) return;
			const { server, embeddings } = this.parts;
			const vector = [...(await embeddings.embedText(query))];
			const question = { vector, limit, with_payload: true };
			const path = `/collections/${collection}/points/search`;
			found = read((await server.request("POST", path, question)) as Hit[]);
		});
		return found;
	}
}

async function storeChunks({ server, embeddings }: Parts, { id, title, messages }: EmbeddedConversation) {
	const chunks = chunkConversation(title, messages).slice(0, MAX_CHUNKS);
	if (chunks.length === 0) return;
	const vectors = await embeddings.embedTexts(chunks.map(({ text }) => text));
	const points = chunks.map(({ chunkIndex }, at) => ({
		id: id * MAX_CHUNKS + chunkIndex,
		vector: [...(vectors[at] ?? [])],
		payload: { conversation_id: id, chunk_index: chunkIndex },
	}));
	await upsert(server, CHUNKS, points);
}

const upsert = (server: Parts["server"], collection: string, points: Point[]) =>
	server.request("PUT", `/collections/${collection}/points`, { points });
const remove = (server: Parts["server"], collection: string, which: object) =>
	server.request("POST", `/collections/${collection}/points/delete`, which);
const chunksOf = (conversationId: number) => ({
	filter: { must: [{ key: "conversation_id", match: { value: conversationId } }] },
});
