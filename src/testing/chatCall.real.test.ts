import { afterAll, beforeAll, expect, test } from "vitest";
import { type DictationDesk, startDictationDesk } from "./dictationDesk.ts";
import { openMeetingDesk } from "./meetingDesk.ts";
import { startStreamingModels } from "./streamingModels.ts";
import { until } from "./testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";

let desk: DictationDesk;
let meeting: ReturnType<typeof openMeetingDesk>;
let models: Awaited<ReturnType<typeof startStreamingModels>>;
beforeAll(async () => {
	models = await startStreamingModels(() => ({ text: ["New chairs. [[t:0:01]]"] }));
	desk = await startDictationDesk();
	meeting = openMeetingDesk(desk);
	await meeting.agree();
	await desk.choose({
		speakRecordingNotice: false,
		textAgentMode: "providers",
		textAgentCloudMode: "byok",
		textAgentProvider: "custom",
		textAgentModel: "talker-1",
		textAgentCloudBaseUrl: `${models.url}/own/v1`,
	});
});
afterAll(async () => {
	await desk.end();
	models.close();
});

test("the chat beside a recording answers from what was said, and reads the note once it has ended", async () => {
	const { openNote, pressBar, pressHotkey, isRecording, panel, words } = meeting;
	const chat = <T>(expression: string) => desk.app.page<T>("chatPopoutWindow", expression);
	const shows = (text: string, place = "body") =>
		until(() => chat(`document.querySelector("${place}").innerText.includes("${text}")`), text);
	const noteId = await openNote("Chairs");
	await pressBar();
	await isRecording();
	await panel("document.querySelector('.rail button[aria-label=Chat]').click()");
	await desk.microphone.say(SENTENCE);
	await desk.app.main(({ made }) => made.windowManager.openLiveCallInChatPopout());
	await until(() => chat("document.querySelector('.prompts button') !== null"), "questions to begin with");
	await chat("document.querySelector('.prompts button').click()"); // before anything is transcribed
	await shows(SENTENCE, ".sources");
	expect(models.asked.at(-1)?.heard).toContain(`You: ${SENTENCE}`);
	await chat("document.querySelector('.sources button').click()");
	await shows(SENTENCE, ".live-panel .is-lit");
	await pressHotkey();
	await words(noteId);
	await shows("Call ended", ".live-panel b");
	await shows("Chairs", ".foot .attached");
});
