import { afterAll, beforeAll, expect, test } from "vitest";
import { type DictationDesk, startDictationDesk } from "#testing/dictationDesk.ts";
import { answerAs } from "#testing/services/speechRules.ts";
import { startSpeechServer } from "#testing/speechServer.ts";
import { until } from "#testing/testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";

let desk: DictationDesk;
let provider: Awaited<ReturnType<typeof startSpeechServer>>;
let own: typeof provider;
beforeAll(async () => {
	const serve = (name: string) =>
		startSpeechServer(answerAs("ollama", () => ({ body: { text: `${name} heard it.` } })));
	// The names end up in the answers: "Provider" gives "Provider heard it."
	[desk, provider, own] = await Promise.all([startDictationDesk(), serve("Provider"), serve("Server")]);
	await desk.choose({ dictationDestination: "paste" });
	await desk.app.page("mainWindow", `appBridge.saveCustomTranscriptionKey("typed-for-it")`);
});
afterAll(async () => {
	await desk.end();
	provider.end();
	own.end();
});

/** As the overlay hears of it from the window where people choose. */
const choose = (settings: object) =>
	desk.app.page(
		"mainWindow",
		`for (const [key, value] of Object.entries(${JSON.stringify(settings)})) {
			localStorage[key] = value;
			const change = { key, newValue: localStorage[key], storageArea: localStorage };
			dispatchEvent(new StorageEvent("storage", change));
		}`,
	);
const lastRow = async () => (await desk.app.main(({ made }) => made.databaseManager.getTranscriptions()))[0];
const services = { useLocalWhisper: false, cloudTranscriptionProvider: "custom" };
test.each<[string, () => object, string, number[]]>([
	[
		"a provider",
		() => ({ ...services, transcriptionMode: "providers", cloudTranscriptionBaseUrl: `${provider.url}/v1` }),
		"Provider heard it.",
		[1, 0],
	],
	[
		"a server of one's own",
		() => ({ ...services, transcriptionMode: "self-hosted", remoteTranscriptionUrl: own.url }),
		"Server heard it.",
		[1, 1],
	],
	[
		"the engine on this computer",
		() => ({ useLocalWhisper: true, transcriptionMode: "local" }),
		SENTENCE,
		[1, 1],
	],
])("only %s hears who has chosen it", async (_case, settings, text, requests) => {
	await choose(settings());
	await desk.dictate(SENTENCE);
	// Only the end is compared, so text from an earlier case may stand before it.
	await until(() => desk.text.read().endsWith(text), "text in the window");
	await until(async () => (await lastRow())?.status === "completed", "row");
	// Counts are totals since the start: [1, 1] after the local engine means that it added no
	// request to either.
	expect([provider.heard.length, own.heard.length]).toEqual(requests);
});

// Needs the cases above to have run, in their order: the first request is the provider's, the
// second the own server's.
test("the recording arrives whole, and the key only where it was typed for", () => {
	const sent = [provider, own].flatMap(({ heard }) => heard);
	expect(sent.map(({ path, headers }) => [path, headers.authorization])).toEqual([
		["/v1/audio/transcriptions", "Bearer typed-for-it"],
		["/v1/audio/transcriptions", undefined],
	]);
	for (const { fields, body } of sent) {
		expect(fields[0]).toEqual(["file", "audio.wav (audio/wav)"]);
		expect(body.length).toBeGreaterThan(10_000);
	}
});
