import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isQuick, load } from "./tools.mjs";

export const name = "longSpeech";

const SECONDS = isQuick ? 60 : 3600;
/** In a process of its own, whose memory isn't ours. */
const SERVER = `
	const server = require("http").createServer((request, response) => {
		request.resume().once("end", () => response.end('{"text":"Hello there."}'));
	}).listen(0, "127.0.0.1", () => console.log(server.address().port));`;

/** An hour of sound to a cloud on this machine, in pieces from its file, beside the bare cutting. */
export async function run(print) {
	const { speechServices } = await load("testing/speechServices.ts");
	const folder = mkdtempSync(join(tmpdir(), "speech-bench-"));
	const server = spawn(process.execPath, ["-e", SERVER], { stdio: ["ignore", "pipe", "inherit"] });
	try {
		const [port] = await once(server.stdout, "data");
		const url = `http://127.0.0.1:${String(port).trim()}`;
		const { cloudSpeech, ffmpeg } = speechServices({ url, token: "t" });
		const file = join(folder, "hour.wav");
		const noise = ["-f", "lavfi", "-i", `anoisesrc=r=16000:d=${SECONDS}:a=0.1`];
		execFileSync("ffmpeg", ["-v", "error", ...noise, "-ac", "1", file]);
		await cloudSpeech.transcribe(new Uint8Array(9), { purpose: "dictation" }); // Node loads its HTTP client

		const pieces = join(folder, "pieces");
		mkdirSync(pieces);
		const cutAt = performance.now();
		await ffmpeg.splitAudioFile(file, pieces, { segmentDuration: 240 });
		const bareMs = performance.now() - cutAt;

		const before = process.memoryUsage.rss();
		let most = before;
		const watch = setInterval(() => (most = Math.max(most, process.memoryUsage.rss())), 2);
		const startedAt = performance.now();
		await cloudSpeech.transcribe(file, { purpose: "file_upload" });
		const ms = performance.now() - startedAt;
		clearInterval(watch);
		const grown = ((most - before) / 1e6).toFixed(0);
		print(`an hour of sound in pieces: ${grown} MB more memory (target: less than 100 MB)`);
		print(`${ms.toFixed(0)} ms, bare cutting ${bareMs.toFixed(0)} ms, ratio ${(ms / bareMs).toFixed(2)}`);
	} finally {
		server.kill();
		rmSync(folder, { recursive: true, force: true });
	}
}
