import { execFileSync } from "node:child_process";
import {
	copyFileSync,
	existsSync,
	mkdirSync,
	mkdtempSync,
	readFileSync,
	rmSync,
	writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";

/** How the stand-in misbehaves; its source explains each. */
interface EngineScript {
	dies?: { code: number; errors?: string };
	neverReady?: boolean;
	answers?: {
		seconds?: number;
		text?: string;
		hangs?: boolean;
		crashes?: boolean;
		status?: number;
		body?: string;
	}[];
}
interface EngineNote {
	pid: number;
	start?: string[];
	request?: Record<string, string>;
	seconds?: number;
}

const executable = `whisper-server-${process.platform}-${process.arch}`;

/**
 * An application folder of its own with the stand-in for whisper-server in it, and a folder of models.
 * Give both to the managers; `remove` deletes them.
 */
export function installStandInWhisper({ models = ["ggml-base.bin"], withVadModel = true } = {}) {
	const folder = mkdtempSync(join(tmpdir(), "corvalen-engine-"));
	const app = { appPath: join(folder, "app"), resourcesPath: null, dataPath: join(folder, "data") };
	const modelsDir = join(folder, "models");
	const put = (path: string, write: (path: string) => void = (file) => writeFileSync(file, "model")) => {
		mkdirSync(dirname(path), { recursive: true });
		write(path);
		return path;
	};
	const install = (path: string) =>
		put(path, (file) => copyFileSync(resolve("tests/engines/whisper-server"), file));
	const bin = join(app.appPath, "resources", "bin");
	const engine = install(join(bin, executable));
	put(join(bin, "package.json"), (file) => writeFileSync(file, "{}")); // else it takes the application's own for its kind of script
	const cudaEngine = join(app.dataPath, "bin", `${executable}-cuda`);
	for (const model of models) put(join(modelsDir, model));
	if (withVadModel) put(join(bin, "whisper-vad", "ggml-silero-v5.1.2.bin"));
	const notes = (path: string): EngineNote[] =>
		existsSync(`${path}.log`)
			? readFileSync(`${path}.log`, "utf8")
					.trim()
					.split("\n")
					.map((line) => JSON.parse(line) as EngineNote)
			: [];
	return {
		app: { ...app, packaged: false },
		modelsDir,
		/** Also the next request of a running engine follows it. */
		script: (script: EngineScript) => writeFileSync(`${engine}.json`, JSON.stringify(script)),
		/** The build for graphics cards, which only misbehaves. */
		installCuda: (script: EngineScript) => {
			install(cudaEngine);
			writeFileSync(`${cudaEngine}.json`, JSON.stringify(script));
		},
		starts: () => [...notes(cudaEngine), ...notes(engine)].filter(({ start }) => start),
		requests: () => notes(engine).filter(({ request }) => request),
		remove: () => rmSync(folder, { recursive: true, force: true }),
	};
}
export type StandInWhisper = ReturnType<typeof installStandInWhisper>;

/** A voice, as 16 kHz mono WAV. */
export function speak(sentence: string): Buffer {
	const folder = mkdtempSync(join(tmpdir(), "corvalen-voice-"));
	const file = join(folder, "voice.wav");
	try {
		execFileSync("flite", ["-voice", "rms", "-t", sentence, "-o", file]);
		return readFileSync(file);
	} finally {
		rmSync(folder, { recursive: true, force: true });
	}
}
