/*
 * Follows published rows from a hosted database through the store into the catalogues and out as
 * broadcasts. A fresh store and a fresh database precede each test, which can change the
 * database's `tables` between syncs; an object in place of rows makes that table fail. `start`
 * builds the catalogues anew over the same store, so a second call shows what outlives a restart,
 * and `events` gathers what windows would hear.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { startHostedDatabase } from "#testing/hostedDatabase.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { CatalogueSync } from "./catalogueSync.ts";
import { CloudModelCatalog } from "./cloudModelCatalog.ts";
import { LocalModelCatalog } from "./localModelCatalog.ts";
import { ModelContext } from "./modelContext.ts";

const whisper = { id: "medium-en", kind: "whisper", download_url: "https://models.example/m.bin" };
/**
 * Has the id of a built-in model, so it hides one instead of adding one. `tier` names the same id,
 * which shows that a rung may rest on a hidden model.
 */
const retired = { id: "qwen3-8b-q4_k_m", kind: "llm", status: "hidden" };
const tier = { id: "low", llm_model_id: retired.id, priority: 1 };
const gpt = { provider_id: "openai", model_id: "gpt-5.5", context_length: 400_000 };
const scope = { provider_id: "groq", model_id: "a:b", scope_type: "chat", status: "active" };

let database: Awaited<ReturnType<typeof startHostedDatabase>>;
let store: DatabaseManager;
beforeEach(async () => {
	store = openTestStore().store;
	database = await startHostedDatabase({
		local_model_catalog: [whisper, retired],
		model_tier_catalog: [tier],
		provider_models: [gpt],
		scope_providers: [scope],
	});
});
afterEach(() => database.stop());

/** As after each start of the application. */
function start(env: NodeJS.ProcessEnv = database.env) {
	const events: unknown[] = [];
	const localModelCatalog = new LocalModelCatalog(store, silentLog);
	const cloudModelCatalog = new CloudModelCatalog(store, silentLog);
	const machineProfiler = { getCachedMachineProfile: () => null };
	const catalogues = { databaseManager: store, localModelCatalog, cloudModelCatalog, machineProfiler };
	const modelContext = new ModelContext(catalogues);
	const broadcastToWindows = (...event: unknown[]) => void events.push(event);
	const sync = new CatalogueSync({ ...catalogues, modelContext, broadcastToWindows, log: silentLog, env });
	return { sync, localModelCatalog, cloudModelCatalog, modelContext, events };
}

test("without a hosted database nobody is asked, and the built-in catalogue serves", async () => {
	const { sync, localModelCatalog, events } = start({});
	const refusal = { success: false, error: "supabase-not-configured" };
	expect(await sync.syncLocalModelCatalog()).toEqual(refusal);
	expect(await sync.syncCloudCatalogAndBroadcast()).toEqual(refusal);
	const { localProviders, whisperModels, tiers } = localModelCatalog.getSelectableCatalog();
	expect({ localProviders, whisperModels }).toEqual({
		localProviders: builtInCatalogue.localProviders,
		whisperModels: builtInCatalogue.whisperModels,
	});
	expect(tiers).toHaveLength(3);
	expect(events).toEqual([]);
});

test("hosted models serve after one sync, and after the next start without a network", async () => {
	const first = start();
	expect(first.localModelCatalog.getWhisperModels()).not.toHaveProperty(whisper.id);
	// Two tables are fetched but one broadcast follows, and the count of 2 is that of the model
	// rows alone.
	expect(await first.sync.syncLocalModelCatalog()).toEqual({ success: true, count: 2 });
	expect(first.events).toEqual([["local-model-catalog-updated", { revision: 2 }]]);
	expect(database.asked[0]?.search).toMatch(/^\?select=id%2Ckind%2C\S+%2Cpriority&order=priority\.asc$/);

	// `afterEach` stops the database again, so `stop` has to bear a second call. The new objects
	// have only the store to draw on.
	await database.stop();
	const { sync, localModelCatalog } = start();
	expect(await sync.syncLocalModelCatalog()).toMatchObject({ success: false });
	expect(localModelCatalog.getWhisperModels()[whisper.id]).toMatchObject({ fileName: "m.bin" });
	const { localProviders, tiers } = localModelCatalog.getSelectableCatalog();
	expect(localProviders[0]?.models.map(({ id }) => id)).not.toContain(retired.id);
	expect(localModelCatalog.findLocalModelById(retired.id)?.model.hidden).toBe(true);
	expect(tiers[0]).toMatchObject({ id: "low", llm: { id: retired.id } }); // works on where it is installed
});

test("an empty table leaves what is built in, and a failing one what was known", async () => {
	const { sync, localModelCatalog, events } = start();
	await sync.syncLocalModelCatalog();
	Object.assign(database.tables, {
		local_model_catalog: { message: "Out of order" },
		model_tier_catalog: [],
	});
	// The failed models decide the answer, yet the rungs came through, and one success of the two
	// is enough for a broadcast.
	expect(await sync.syncLocalModelCatalog()).toEqual({ success: false, error: "Out of order" });
	expect(events).toHaveLength(2); // the rungs are news
	expect(localModelCatalog.getWhisperModels()).toHaveProperty(whisper.id);
	// Zero rows are a success, unlike the failure above, so the stored `whisper` and `retired`
	// give way and nothing is laid over the built-in models.
	database.tables.local_model_catalog = [];
	await sync.syncLocalModelCatalog();
	expect(localModelCatalog.getMergedCatalog()).toMatchObject({ added: 0, overridden: 0 });
});

test("cloud models: one fetch for all who ask, and half of the news is better than none", async () => {
	const { sync, cloudModelCatalog, modelContext, events } = start();
	// Asked before the sync too, so that a length kept from here would show up below as 200,000 in
	// place of 400,000.
	expect(modelContext.getModelContextLength(gpt.model_id)).toBe(200_000);
	database.tables.scope_providers = { message: "Out of order" };
	// The first call sets the shared pull before it first waits, so the second finds it: two
	// tables, two requests, not four. Each caller still invalidates and broadcasts by itself,
	// which takes the revision from 1 over 2 to 3.
	const answers = [sync.syncCloudCatalogAndBroadcast(), sync.syncCloudCatalogAndBroadcast()];
	expect(await Promise.all(answers)).toEqual([{ success: true }, { success: true }]);
	expect(database.asked).toHaveLength(2);
	expect(events.at(-1)).toEqual(["cloud-model-catalog-updated", { revision: 3 }]);
	expect(cloudModelCatalog.findCloudModelById(gpt.model_id)).toMatchObject({ contextLength: 400_000 });
	expect(modelContext.getModelContextLength(gpt.model_id)).toBe(400_000);

	database.tables.scope_providers = [scope];
	await sync.syncCloudCatalogAndBroadcast();
	expect(database.asked.map(({ searchParams }) => searchParams.get("status"))).toContain("eq.active");
	// An array has to match in length as well, so `gpt`, which has no scope row, must not appear.
	expect(store.getCloudModels()).toMatchObject([
		{ provider_id: "groq", model_id: "a:b", scope_type: "chat" },
	]);
});
