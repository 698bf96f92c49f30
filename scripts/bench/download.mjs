import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { createReadStream, createWriteStream, mkdtempSync, rmSync } from "node:fs";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { pipeline } from "node:stream/promises";
import { isQuick, load, median } from "./tools.mjs";

export const name = "download";

const BYTES = isQuick ? 1e7 : 1e9;
const ROUNDS = isQuick ? 1 : 5;

/** In a process of its own, whose work isn't ours. */
const SERVER = `
	const block = require("crypto").randomBytes(1 << 16);
	const server = require("http").createServer(async (request, response) => {
		response.writeHead(200, { "content-length": ${BYTES} });
		for (let left = ${BYTES}; left > 0; left -= block.length)
			if (!response.write(block.subarray(0, left))) await require("events").once(response, "drain");
		response.end();
	}).listen(0, "127.0.0.1", () => console.log(server.address().port));`;

const timed = async (work) => {
	const startedAt = performance.now();
	const result = await work();
	return [performance.now() - startedAt, result];
};
async function transfer(url, file) {
	const [response] = await once(get(url), "response");
	await pipeline(response, createWriteStream(file));
}
async function digest(file) {
	const hash = createHash("sha256");
	await pipeline(createReadStream(file, { highWaterMark: 1 << 20 }), hash);
	return hash.digest("hex");
}

/** A download with its checks, beside the bare transfer and the bare digest of the same bytes. */
export async function run(print) {
	const { downloadFile } = await load("helpers/catalogue/downloads/downloadFile.ts");
	const folder = mkdtempSync(join(tmpdir(), "download-bench-"));
	const server = spawn(process.execPath, ["-e", SERVER], { stdio: ["ignore", "pipe", "inherit"] });
	try {
		const [port] = await once(server.stdout, "data");
		const url = `http://127.0.0.1:${String(port).trim()}/`;
		const file = join(folder, "model.gguf");
		const [bare, ours, growth, held] = [[], [], [], []];
		for (let round = 0; round <= ROUNDS; round++) {
			const [transferMs] = await timed(() => transfer(url, file));
			const [digestMs, sha256] = await timed(() => digest(file));
			rmSync(file);

			const before = process.memoryUsage.rss();
			let most = before;
			const delay = monitorEventLoopDelay({ resolution: 5 });
			delay.enable();
			const onProgress = () => (most = Math.max(most, process.memoryUsage.rss()));
			const [ms] = await timed(() => downloadFile(url, file, { sha256, expectedSize: BYTES, onProgress }));
			delay.disable();
			rmSync(file);
			if (round === 0) continue; // Node loads its HTTP client
			bare.push(transferMs + digestMs);
			ours.push(ms);
			growth.push((most - before) / 1e6);
			held.push(delay.max / 1e6);
		}
		const ratio = (median(ours) / median(bare)).toFixed(2);
		print(
			`1 GB, transfer and digest: ${median(ours).toFixed(0)} ms, bare ${median(bare).toFixed(0)} ms, ratio ${ratio} (target: at most 1.2)`,
		);
		print(`memory: ${Math.max(...growth).toFixed(0)} MB more (target: less than 50 MB)`);
		print(`longest pause of everything else: ${Math.max(...held).toFixed(0)} ms (target: at most 50 ms)`);
	} finally {
		server.kill();
		rmSync(folder, { recursive: true, force: true });
	}
}
