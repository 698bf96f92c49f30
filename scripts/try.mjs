// npm run try [sentence]: a voice dictates into a text window on a virtual screen, for people without a microphone.
import { loadTool } from "./desktopTool.mjs";
import { say, stop } from "./setup.mjs";

const sentence = process.argv.slice(2).join(" ") || "we need to buy new chairs for the office";
const { tryDictation } = await loadTool("tryDictation.ts", "A voice and a virtual microphone are needed.");
const hasArrived = await tryDictation(sentence, say).catch((error) => stop(error.message));
process.exit(hasArrived ? 0 : 1);
