// The speech model that Corvalen begins with.
import { createHash } from "node:crypto";
import {
	createReadStream,
	createWriteStream,
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	rmSync,
	statSync,
	writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { cache, read, root } from "./tools.mjs";

const catalogue = JSON.parse(readFileSync(join(root, "src/models/modelRegistryData.json"), "utf8"));
const { fileName, downloadUrl, expectedSizeBytes } = catalogue.whisperModels.base;
/** As models/README.md of the engine's sources lists it. */
const SHA1 = "465707469ff3a37a2b9b8d8f89f2f99de7299dac";
const SILENCE_MS = 30_000;

const folder = join(cache, "whisper-models");
/** Another source is given as ADDRESS#SHA1. */
const [address, sha1 = SHA1] = (process.env.CORVALEN_SPEECH_MODEL ?? downloadUrl).split("#");
export const model = { address, sha1, size: expectedSizeBytes, target: join(folder, fileName) };

/** Whoever has another model has chosen it. */
export const isModelThere = () =>
	existsSync(folder) && readdirSync(folder).some((name) => /^ggml-.*\.bin$/.test(name));

/** Not that of the application's own downloads, which may fetch the same model meanwhile. */
const partOf = (target) => `${target}.setup.tmp`;
const sizeOf = (file) => statSync(file, { throwIfNoEntry: false })?.size ?? 0;
/** Bytes that have come so far. */
export const receivedOf = (target) => sizeOf(existsSync(target) ? target : partOf(target));

/** The connection failed, so that a later try can go on. */
export const isNetworkFault = (error) => error instanceof TypeError;

/** Goes on where an earlier call ended. The file gets its name when all of it is there and right. */
export async function fetchModel({ address, sha1, target, silenceMs = SILENCE_MS }) {
	const part = partOf(target);
	const note = `${part}.json`; // with it, the application's sweep leaves the part to a later try
	mkdirSync(dirname(target), { recursive: true });
	if (!read(note).includes(JSON.stringify(address))) rmSync(part, { force: true });
	writeFileSync(note, JSON.stringify({ url: address }));

	const received = sizeOf(part);
	await fetchRest(address, part, received, silenceMs);
	const hash = createHash("sha1");
	await pipeline(createReadStream(part), hash);
	if (hash.digest("hex") !== sha1) {
		rmSync(part);
		if (received > 0) return fetchModel({ address, sha1, target, silenceMs }); // of two files that don't fit
		throw new Error(`${address} answers with something else. The next start tries again.`);
	}
	renameSync(part, target);
	rmSync(note);
}

async function fetchRest(address, part, received, silenceMs) {
	const silence = new AbortController();
	const timer = setTimeout(() => silence.abort(new TypeError("Nothing comes any more.")), silenceMs);
	try {
		const headers = received > 0 ? { range: `bytes=${received}-` } : {};
		const response = await fetch(address, { headers, signal: silence.signal });
		if (response.status === 416) return; // there is no more
		if (!response.ok) throw new Error(`${address} answers ${response.status}. The next start tries again.`);
		const watched = async function* (chunks) {
			for await (const chunk of chunks) {
				timer.refresh();
				yield chunk;
			}
		};
		const flags = response.status === 206 ? "a" : "w";
		await pipeline(response.body, watched, createWriteStream(part, { flags, flush: true }));
	} finally {
		clearTimeout(timer);
	}
}
