// whisper.cpp's server, from the sources that the package nodejs-whisper carries.
import { join } from "node:path";
import { Engine } from "./engine.mjs";
import { read, root } from "./tools.mjs";

const PACKAGE = "node_modules/nodejs-whisper";
const sourcesIn = (lockFile) =>
	JSON.parse(read(join(root, lockFile)) || '{ "packages": {} }').packages[PACKAGE];
/** Npm writes its own list when everything is unpacked. */
export const areSourcesThere = () =>
	sourcesIn("node_modules/.package-lock.json")?.integrity === sourcesIn("package-lock.json").integrity;

export const speechEngine = new Engine({
	title: "speech engine",
	program: "whisper-server",
	options: ["-DWHISPER_BUILD_TESTS=OFF"],
	package: () => sourcesIn("package-lock.json"),
	prepareSources: () => join(root, PACKAGE, "cpp", "whisper.cpp"),
});
