/*
 * Builds twice into one folder and asks for files of the first build.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { PAGE_ORIGIN, servePageFiles } from "./pageFiles.ts";

test("after a newer build windows still get the page of the start, and its parts", async () => {
	const folder = temporaryFolder();
	const build = (name: string) => {
		writeFileSync(join(folder, "index.html"), name);
		writeFileSync(join(folder, `${name}.js`), name);
	};
	build("old");
	// Must stand between the builds: index.html is read here, other files at each request.
	const serve = servePageFiles(folder);
	build("new");
	const ask = async (path: string) => {
		const { headers, body } = await serve({ url: PAGE_ORIGIN + path, headers: {} });
		return [headers["Content-Type"]?.split(";")[0], String(body)];
	};
	// The query plays no part: the path `/` alone selects the kept document.
	expect(await ask("/?panel=true")).toEqual(["text/html", "old"]);
	expect(await ask("/old.js")).toEqual(["text/javascript", "old"]);
});
