// npm run look [name …] [language]: pictures of all windows, or of those named, in light and dark, in the folder "look".
import { loadTool } from "./desktopTool.mjs";
import { say, stop } from "./setup.mjs";

const { look } = await loadTool("look/look.ts", "Pictures are taken on a virtual screen.");
const isComplete = await look(process.argv.slice(2), say).catch((error) => stop(error.message));
process.exit(isComplete ? 0 : 1);
