import { writeSync } from "node:fs";
import { startBareShell } from "./bareShell.ts";

/** A main process of its own that opens a window and stays, for tests that kill it. */
const shell = startBareShell();
await shell.app.whenReady();
const window = shell.windows.create({ width: 200, height: 100 });
window.once("ready-to-show", () => window.show());
await window.page.loadApp();
writeSync(3, "ready");
