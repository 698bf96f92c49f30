// npm run try [sentence]: a voice dictates into a text window on a virtual screen, for people without a microphone.
// npm run try meeting: two voices talk, and their conversation is recorded into a note.
import { loadTool } from "./desktopTool.mjs";
import { say, stop } from "./setup.mjs";

const sentence = process.argv.slice(2).join(" ") || "we need to buy new chairs for the office";
const reason = "A voice and a virtual microphone are needed.";
const run = async () => {
	if (sentence === "meeting") return (await loadTool("tryMeeting.ts", reason)).tryMeeting(say);
	return (await loadTool("tryDictation.ts", reason)).tryDictation(sentence, say);
};
const hasArrived = await run().catch((error) => stop(error.message));
process.exit(hasArrived ? 0 : 1);
