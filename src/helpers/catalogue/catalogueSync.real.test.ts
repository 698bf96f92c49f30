/*
 * Runs the app against a hosted database of its own and checks in the control panel window that a
 * hidden row takes a built-in model off the list, and that emptying the table brings it back.
 */
import { expect, test } from "vitest";
import { startHostedDatabase } from "#testing/hostedDatabase.ts";
import { sharedApp } from "#testing/testApp.ts";

test("what the maker publishes reaches the windows", async () => {
	const hosted = await startHostedDatabase({
		local_model_catalog: [{ id: "qwen3-8b-q4_k_m", kind: "llm", status: "hidden" }],
		model_tier_catalog: [],
	});
	const app = await sharedApp();
	// The listener is there before the sync is asked for, because the broadcast goes out before
	// the sync answers; one added afterwards would wait for news that has passed.
	const sync = () =>
		app.page(
			"controlPanelWindow",
			`(async () => {
				const told = new Promise((resolve) => appBridge.onLocalModelCatalogUpdated(resolve));
				const synced = await appBridge.localModelCatalogSync();
				const { revision } = await told;
				const { catalog } = await appBridge.localModelCatalogGet();
				const qwen = catalog.localProviders[0].models.map(({ id }) => id);
				return [synced, catalog.revision >= revision, qwen.includes("qwen3-8b-q4_k_m")];
			})()`,
		);
	try {
		await app.main((_start, env) => void Object.assign(process.env, env), hosted.env);
		expect(await sync()).toEqual([{ success: true, count: 1 }, true, false]);
		hosted.tables.local_model_catalog = [];
		expect(await sync()).toEqual([{ success: true, count: 0 }, true, true]);
	} finally {
		await app.main(
			(_start, names) => names.forEach((name) => delete process.env[name]),
			Object.keys(hosted.env),
		);
		await hosted.stop();
	}
});
