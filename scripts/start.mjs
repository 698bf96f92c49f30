// npm start: everything a fresh clone needs, then the application itself.
import { join } from "node:path";
import { ensureBrowser, ensureBuild, ensureNode, ensurePackages, ensureScreen, root, say } from "./setup.mjs";

ensureNode();
ensurePackages();
ensureBrowser();
ensureBuild();
if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY && process.platform === "linux") {
	await ensureScreen();
	say(`No screen found: Corvalen runs on a virtual one, ${process.env.DISPLAY}.`);
}
process.env.NODE_ENV = "production";
process.env.CORVALEN_PACKAGED = "true";
await import(join(root, "dist", "main", "main.js"));
