import { expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import type { QdrantManager } from "./qdrantManager.ts";
import { VectorIndex } from "./vectorIndex.ts";

const note = (id: number) => ({ id, title: `${id}`, content: "", enhanced_content: null });

function setUp(answer: (method: string, path: string, body?: object) => unknown = () => null) {
	const embedText = async () => Float32Array.of(1);
	const embedTexts = async (texts: readonly string[]) => texts.map(() => Float32Array.of(1));
	const index = new VectorIndex(silentLog);
	const request = vi.fn<QdrantManager["request"]>(async (...asked) => answer(...asked));
	return {
		index,
		request,
		start: () => index.init({ server: { request }, embeddings: { embedText, embedTexts } }),
	};
}

test("until it is ready it finds nothing and stores nothing", async () => {
	const { index, request } = setUp();
	const onProgress = vi.fn<(done: number, total: number) => void>();
	await index.upsertNote(note(1));
	await index.reindexAll([note(1)], onProgress);
	expect([await index.search("a"), await index.searchConversations("a")]).toEqual([[], []]);
	expect([...onProgress.mock.calls, ...request.mock.calls]).toEqual([]);
});

test("all notes are stored by fifties, and a batch that fails doesn't end it", async () => {
	let batches = 0;
	const { index, request, start } = setUp(() => {
		if (++batches === 2) throw new Error("full");
	});
	start();
	const onProgress = vi.fn<(done: number, total: number) => void>();
	const notes = Array.from({ length: 120 }, (_, id) => note(id));
	await index.reindexAll(notes, onProgress);
	const counted = [50, 100, 120].map((done) => [done, 120]);
	expect(onProgress.mock.calls).toEqual(counted);
	expect(request).toHaveBeenCalledTimes(3);
});

test("a chat is found by its best chunk, from 0.3 on; its numbers never reach the next chat's", async () => {
	const hit = (conversation_id: number, score: number) => ({ id: 1, score, payload: { conversation_id } });
	const hits = [hit(1, 0.5), hit(2, 0.4), hit(1, 0.45), hit(3, 0.3), hit(4, 0.29)];
	const { index, request, start } = setUp((_, path) => (path.endsWith("search") ? hits : null));
	start();
	const found = await index.searchConversations("a", 3);
	expect(found.map(({ conversationId }) => conversationId)).toEqual([1, 2, 3]);

	const messages = Array.from({ length: 3010 }, () => ({ role: "user" as const, content: "Hi" }));
	await index.upsertConversationChunks({ id: 17, title: "Long", messages });
	const { points } = request.mock.lastCall![2] as { points: { id: number; payload: object }[] };
	expect(points).toHaveLength(1000);
	expect(points[2]).toMatchObject({ id: 17_002, payload: { conversation_id: 17, chunk_index: 2 } });
});

test("a note that is deleted while its words are embedded doesn't come back", async () => {
	const { index, request, start } = setUp();
	start();
	await Promise.all([index.upsertNote(note(1)), index.deleteNote(1)]);
	expect(request.mock.calls.map(([, path]) => path.split("/").at(-1))).toEqual(["points", "delete"]);
});
