/*
 * Checks, in the running application, how notes get their summaries and titles: which provider is
 * asked, what the user is told without one, and what survives a restart. A local model server
 * stands in for the providers and answers through `says`, which tests replace to change or
 * withhold an answer. All tests share one desk, one server and the list of questions, so they
 * depend on order and on that list being emptied. After a restart `prepare` has to run again
 * before models can be reached, because its redirection lives in the main process.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type DictationDesk, startDictationDesk } from "./dictationDesk.ts";
import { useKeyboard } from "./keyboard.ts";
import { type AskedModel, type ModelSays, startModels } from "./standInModels.ts";
import { until } from "./testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";
/**
 * Tells the question for a title from the one for a summary. Where no system prompt was sent, the
 * instructions are looked for in the text.
 */
const isTitle = ({ system, text }: AskedModel) => (system || text).startsWith("Generate a concise");

let says: (asked: AskedModel) => ModelSays | Promise<ModelSays>;
let desk: DictationDesk;
let models: Awaited<ReturnType<typeof startModels>>;
beforeAll(async () => {
	// Looks up `says` at each question, so a test can replace it while the server runs.
	models = await startModels((asked) => says(asked));
	desk = await startDictationDesk();
	await prepare();
});
afterAll(async () => {
	await desk.end();
	models.end();
});

/** Whatever would leave this computer comes to the stand-in, which knows where it was meant for. */
async function prepare(): Promise<void> {
	// Also undoes an answer that a test withheld, so a restarted application gets real ones.
	says = (asked) => (isTitle(asked) ? "New office chairs" : "- Buy chairs");
	await desk.app.main(async ({ made }, url) => {
		// The original has to be taken first, or the replacement would call itself.
		const { fetch } = globalThis;
		// Only string addresses with https are redirected, with their host kept behind `/for/`.
		// Plain http, as used by the server itself, passes unchanged.
		globalThis.fetch = (address, init) =>
			fetch(typeof address === "string" ? address.replace(/^https:\/\//, `${url}/for/`) : address, init);
		await made.windowManager.createControlPanelWindow();
	}, models.url);
	await until(() => panel("document.querySelector('.statusbar') !== null"), "the control panel");
}
const panel = <T>(expression: string) => desk.app.page<T>("controlPanelWindow", expression);
/**
 * Given as a function because `desk` is not set yet when this line runs.
 */
const { press, type } = useKeyboard(() => desk.app);
/** In one window; the others follow, and so does the main process. */
const choose = async (provider: string, more: object = {}) => {
	const chosen = { textAgentMode: "providers", textAgentProvider: provider, textAgentModel: `${provider}-1` };
	const settings = { ...chosen, ...more };
	// A browser sends no storage event to the window that made the change, so it is dispatched by
	// hand. Both the storage and the event turn values into text: `false` becomes "false".
	await panel(`(() => {
		for (const [key, newValue] of Object.entries(${JSON.stringify(settings)})) {
			localStorage[key] = newValue;
			dispatchEvent(new StorageEvent("storage", { key, newValue, storageArea: localStorage }));
		}
	})()`);
	// Over only when the runner in the main process has the new provider; a request made earlier
	// could still follow the old one.
	await until(
		() => desk.app.main(({ made }, id) => made.autoBrewRunner["preferences"]?.provider === id, provider),
		provider,
	);
};
/**
 * With empty words the note stays blank, without a dictation.
 */
const save = (words: string) =>
	desk.app.main(({ made: { databaseManager } }, said) => {
		const { id } = databaseManager.saveNote("New note", "").note;
		if (said) databaseManager.appendDictationToNote(id, said);
		return id;
	}, words);
const read = (id: number) =>
	desk.app.main(
		({ made: { databaseManager } }, noteId) => ({
			...databaseManager.getNote(noteId),
			brews: databaseManager.getBrewsForNote(noteId).map(({ content }) => content),
		}),
		id,
	);
/**
 * Empties the list as it reads, so each call tells only of questions since the last one. Those
 * sent straight to the server have no host and are named by their path.
 */
const whoHeard = () => models.asked.splice(0).map(({ host, path }) => host || path);

test("who has no language model hears once that summaries need one, but not who skipped it", async () => {
	const ask = async () => panel(`appBridge.requestAutoBrew(${await save(SENTENCE)})`);
	// Source text, not an element: it is searched anew in the page each time it is used, and gives
	// undefined when there is no such message.
	const notice = `[...document.querySelectorAll(".toast")].find((one) => one.textContent.includes("No AI model"))`;
	// That something does not appear can't be waited for, so this looks once after 100 ms.
	const isSilent = () =>
		panel(`new Promise((drawn) => setTimeout(() => drawn(${notice} === undefined), 100))`);
	expect(await ask()).toEqual({ success: false, error: "no_model" });
	expect(await isSilent()).toBe(true);
	await desk.choose({ languageModelSkipped: false });
	// Registered before the checks that follow, so the choice is put back even if one of them
	// fails.
	onTestFinished(() => void desk.choose({ languageModelSkipped: true }));
	await until(() => panel("localStorage.languageModelSkipped === 'false'"), "the choice in the panel");
	await ask();
	await until(() => panel(`${notice} !== undefined`), "notice");
	await panel(`${notice}.querySelector(".close").click()`);
	await until(() => panel(`${notice} === undefined`), "no notice");
	// The message was closed by hand, so a new one could only come from this second request.
	await ask();
	expect(await isSilent()).toBe(true);
});

test("who dictates into a new note finds its summary, title and chip there", async () => {
	await choose("custom", { textAgentCloudBaseUrl: models.url, useCleanupModel: false });
	const id = await save("");
	await desk.choose({ dictationDestination: "note", dictationTargetNoteId: id });
	await desk.dictate(SENTENCE);
	await until(async () => (await read(id)).transcript, "words");
	await until(() => models.asked.length > 0, "question");
	await until(async () => (await read(id)).brews.length === 1, "summary");
	expect(models.asked[0]?.text).toContain(SENTENCE);
	expect(await read(id)).toMatchObject({
		title: "New office chairs",
		content: expect.stringMatching(/^\[brew:\d+\|/),
		enhanced_content: "- Buy chairs",
	});
	// Two questions, one for the summary and one for the title. Reading them also clears the list
	// for the next test.
	expect(whoHeard()).toEqual(Array(2).fill("/v1/chat/completions"));
});

test("each provider hears what is meant for it, and no other one does", async () => {
	await panel(
		`Promise.all(["OpenAI", "Anthropic", "Gemini", "Groq", "OpenRouter"].map((name) =>
			appBridge["save" + name + "Key"]("sk-0123456789012345678901234567890123456789")))
			.then(() => appBridge.saveAzureApiKey("azure")).then(() => 0)`,
	);
	const hosts = {
		openai: "api.openai.com",
		anthropic: "api.anthropic.com",
		gemini: "generativelanguage.googleapis.com",
		groq: "api.groq.com",
		openrouter: "openrouter.ai",
		azure: "company.test",
	};
	for (const [provider, host] of Object.entries(hosts)) {
		await choose(provider, { azureEndpoint: "https://company.test" });
		const id = await save(SENTENCE);
		expect(await panel(`appBridge.requestAutoBrew(${id})`)).toEqual({ success: true });
		expect(await read(id)).toMatchObject({ title: "New office chairs", brews: ["- Buy chairs"] });
		// The exact list: a third question, or one to any other host, would fail here.
		expect(whoHeard()).toEqual([host, host]);
	}
});

test("quitting in the middle leaves nothing half done, and the next start brings the summary", async () => {
	await choose("groq");
	const id = await save(SENTENCE);
	await desk.app.main(
		({ made }, noteId) => made.databaseManager.saveTranscription("Words", null, { noteId }),
		id,
	);
	// Never settles, so the question stays open and the restart falls between it and its answer.
	says = () => new Promise(() => {});
	// `void` keeps the page from waiting for a promise that can't be fulfilled before the restart.
	await panel(`void appBridge.requestAutoBrew(${id})`);
	// Exactly one is right because `whoHeard` emptied the list at the end of the test before.
	await until(() => models.asked.length === 1, "question");
	await desk.restart();
	expect(await read(id)).toMatchObject({ title: "New note", content: "", brews: [], enhanced_content: null });
	// The new process has its own `fetch`, so the redirection has to be set up again, along with
	// an answer that arrives.
	await prepare();
	await choose("groq");
	await until(async () => (await read(id)).brews.length === 1, "summary");
});

test("those that were asked for are taken up by the next start, too, also of a single recording", async () => {
	await choose("custom", { textAgentCloudBaseUrl: models.url });
	const id = await desk.app.main(({ made: { databaseManager, windowManager } }) => {
		const { note } = databaseManager.saveNote("Typed", "We need chairs");
		// With automatic summaries off for this note, those that appear after the restart are
		// there because they were asked for.
		databaseManager.updateNote(note.id, { auto_generate_brews: 0 });
		databaseManager.saveTranscription("And a table", null, { noteId: note.id });
		windowManager.sendToControlPanel("navigate-to-note", { noteId: note.id, folderId: null });
		return note.id;
	});
	await until(() => panel("document.querySelector('.note-title')?.textContent === 'Typed'"), "the note");
	says = () => new Promise(() => {});
	// Shortens the very array that the server fills; a new one would not receive its questions.
	models.asked.length = 0;
	const brewNow =
		"[...document.querySelectorAll('.capture button')].find((one) => one.textContent === 'Brew now')";
	// `click()` gives undefined, and so does a missing button, so the first half holds either way.
	// The second half makes the wait go on until the button is there.
	await until(() => panel(`${brewNow}?.click() === undefined && ${brewNow} !== undefined`), "the button");
	await until(() => models.asked.length === 1, "question");
	await panel("document.querySelector('.page [data-value=recordings]').click()");
	await until(() => panel("document.querySelector('.recording .split button')?.click() === undefined"));
	// The note's own question is still unanswered, so the request for the recording has to wait
	// behind it.
	await until(
		() => panel("document.querySelector('.recording').textContent.includes('Queued')"),
		"the recording's turn",
	);
	await desk.restart();
	await prepare();
	// One summary for the note and one for its recording.
	await until(async () => (await read(id)).brews.length === 2, "summaries");
	// Looks through all questions, since those for titles and for the note are in the list too.
	expect(models.asked.some(({ text }) => text.includes("## Recording Transcript\nAnd a table"))).toBe(true);
});

test("a summary that was just edited still reads so after the next one and a restart", async () => {
	says = (asked) => (isTitle(asked) ? "New office chairs" : "- Buy chairs");
	await choose("custom", { textAgentCloudBaseUrl: models.url });
	const id = await save(SENTENCE);
	await panel(`appBridge.requestAutoBrew(${id})`);
	await desk.app.main(({ made: { windowManager } }, noteId) => {
		// Key presses go to the window that has the focus.
		windowManager.controlPanelWindow?.focus();
		windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId: null });
	}, id);
	await until(() => panel("document.querySelector('.page [data-value=brews]') !== null"), "tab");
	await panel("document.querySelector('.page [data-value=brews]').click()");
	await until(() => panel("document.querySelector('.summaries .prose') !== null"), "summary");
	await panel("document.querySelector('.summaries .prose').focus()");
	// Puts the cursor behind the last word, so that the typed text is added and replaces nothing.
	await press("ctrl+End");
	await type(" in sage");
	says = () => "- And tables";
	// Follows the typing without a wait: the edit must last even if the next summary comes right
	// after it.
	await panel(`appBridge.appendDictationToNote(${id}, "and tables")`);
	expect(await panel(`appBridge.requestAutoBrew(${id})`)).toEqual({ success: true });
	await desk.restart();
	// Read after the restart, so this is what was stored. The newest summary comes first, and the
	// edited one still stands behind it.
	expect(await read(id)).toMatchObject({
		brews: ["- And tables", expect.stringMatching(/^- Buy chairs\s+in sage$/)],
		enhanced_content: "- And tables",
	});
});
