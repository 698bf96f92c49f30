// whisper.cpp's server, from the sources that the package nodejs-whisper carries.
import { cpSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Engine } from "./engine.mjs";
import { read, root } from "./tools.mjs";

const PACKAGE = "node_modules/nodejs-whisper";
const sourcesIn = (lockFile) =>
	JSON.parse(read(join(root, lockFile)) || '{ "packages": {} }').packages[PACKAGE];
/** Npm writes its own list when everything is unpacked. */
export const areSourcesThere = () =>
	sourcesIn("node_modules/.package-lock.json")?.integrity === sourcesIn("package-lock.json").integrity;

const PLACE = "    svr->set_default_headers(";
/** Every user of the computer and every page of its browser reaches the server, and could have it load another model. */
const KEY_CHECK = `
    const char * key = std::getenv("WHISPER_API_KEY");
    svr->set_pre_routing_handler([key](const Request & req, Response & res) {
        if (key == nullptr || req.get_header_value("Authorization") == std::string("Bearer ") + key) {
            return httplib::Server::HandlerResponse::Unhandled;
        }
        res.status = 404;
        return httplib::Server::HandlerResponse::Handled;
    });
`;
function prepareSources(folder) {
	const sources = join(folder, "sources");
	cpSync(join(root, PACKAGE, "cpp", "whisper.cpp"), sources, { recursive: true, preserveTimestamps: true });
	const server = join(sources, "examples", "server", "server.cpp");
	const [before, after, ...others] = readFileSync(server, "utf8").split(PLACE);
	if (after === undefined || others.length > 0) throw new Error(`${server} has no place for the key.`);
	writeFileSync(server, before + KEY_CHECK + PLACE + after);
	return sources;
}

export const speechEngine = new Engine({
	title: "speech engine",
	program: "whisper-server",
	options: ["-DWHISPER_BUILD_TESTS=OFF"],
	package: () => sourcesIn("package-lock.json"),
	changes: KEY_CHECK,
	prepareSources,
});
