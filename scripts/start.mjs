// npm start: everything a fresh clone needs, then the application itself.
import { join } from "node:path";
import { prepareSpeech } from "./setup/speech.mjs";
import { ensureScreen, prepare, root } from "./setup.mjs";

const prepared = prepare();
prepareSpeech();
await prepared;
await ensureScreen();
process.env.NODE_ENV = "production";
process.env.CORVALEN_PACKAGED = "true";
process.env.CORVALEN_LOG_LEVEL ||= process.env.LOG_LEVEL || "warn"; // --log-level=debug shows everything
await import(join(root, "dist", "main", "main.js"));
