// npm start: everything a fresh clone needs, then the application itself.
import { join } from "node:path";
import { prepareSpeech } from "./setup/speech.mjs";
import { ensureScreen, prepare, root, say } from "./setup.mjs";

const prepared = prepare();
prepareSpeech();
await prepared;
if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY && process.platform === "linux") {
	await ensureScreen();
	say(`No screen found: Corvalen runs on a virtual one, ${process.env.DISPLAY}.`);
}
process.env.NODE_ENV = "production";
process.env.CORVALEN_PACKAGED = "true";
process.env.CORVALEN_LOG_LEVEL ||= process.env.LOG_LEVEL || "warn"; // --log-level=debug shows everything
await import(join(root, "dist", "main", "main.js"));
