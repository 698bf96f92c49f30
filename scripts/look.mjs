// npm run look [name …]: pictures of all windows, or of those named, in light and dark, in the folder "look".
import { join } from "node:path";
import { ensureBrowser, ensureBuild, ensureNode, ensurePackages, root, say, stop } from "./setup.mjs";
import { ensureTestPrograms } from "./testPrograms.mjs";

ensureNode();
ensureTestPrograms("Pictures are taken on a virtual screen.");
ensurePackages();
ensureBrowser();
ensureBuild();
process.chdir(root);
process.once("SIGINT", () => process.exit(130)); // the exit takes the desktop with it
process.once("SIGTERM", () => process.exit(143));
const { runnerImport } = await import("vite");
const options = { configFile: false, logLevel: "error" };
const { module } = await runnerImport(join(root, "src/testing/look/look.ts"), options);
const isComplete = await module
	.look(process.argv.slice(2), say)
	.catch((error) => stop(`No pictures: ${error.message}`));
process.exit(isComplete ? 0 : 1);
