import { execFileSync } from "node:child_process";
import {
	copyFileSync,
	existsSync,
	mkdirSync,
	mkdtempSync,
	readFileSync,
	rmSync,
	symlinkSync,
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
const VAD_MODEL = join("whisper-vad", "ggml-silero-v5.1.2.bin");

/** An application folder of its own, for the engine that a test needs, and a folder of models. Give both to the managers. */
function engineFolder() {
	const folder = mkdtempSync(join(tmpdir(), "corvalen-engine-"));
	const app = { appPath: join(folder, "app"), resourcesPath: null, dataPath: join(folder, "data") };
	const modelsDir = join(folder, "models");
	const bin = join(app.appPath, "resources", "bin");
	for (const path of [modelsDir, join(bin, "whisper-vad")]) mkdirSync(path, { recursive: true });
	return {
		app: { ...app, packaged: false },
		modelsDir,
		bin,
		remove: () => rmSync(folder, { recursive: true, force: true }),
	};
}

/** The engine that users get, with a model that hears the sentence in every voice. */
export function installRealWhisper(sentence: string) {
	const folder = engineFolder();
	const engines = resolve(process.env.CORVALEN_TEST_ENGINES ?? "resources/bin");
	for (const name of [executable, VAD_MODEL]) {
		const built = join(engines, name);
		if (!existsSync(built)) throw new Error(`${built} is missing: npm test builds it`);
		symlinkSync(built, join(folder.bin, name));
	}
	const model = join(folder.modelsDir, "ggml-base.bin");
	execFileSync(process.execPath, ["tests/engines/makeSpeechModel.mjs", model, sentence]);
	return folder;
}

/** The stand-in for whisper-server, which understands English and fails on request. */
export function installStandInWhisper({ models = ["ggml-base.bin"], withVadModel = true } = {}) {
	const { bin, ...folder } = engineFolder();
	const install = (path: string) => {
		mkdirSync(dirname(path), { recursive: true });
		copyFileSync(resolve("tests/engines/whisper-server"), path);
		return path;
	};
	const engine = install(join(bin, executable));
	writeFileSync(join(bin, "package.json"), "{}"); // else it takes the application's own for its kind of script
	const cudaEngine = join(folder.app.dataPath, "bin", `${executable}-cuda`);
	for (const model of models) writeFileSync(join(folder.modelsDir, model), "model");
	if (withVadModel) writeFileSync(join(bin, VAD_MODEL), "model");
	const notes = (path: string): EngineNote[] =>
		existsSync(`${path}.log`)
			? readFileSync(`${path}.log`, "utf8")
					.trim()
					.split("\n")
					.map((line) => JSON.parse(line) as EngineNote)
			: [];
	return {
		...folder,
		/** Also the next request of a running engine follows it. */
		script: (script: EngineScript) => writeFileSync(`${engine}.json`, JSON.stringify(script)),
		/** The build for graphics cards, which only misbehaves. */
		installCuda: (script: EngineScript) => {
			install(cudaEngine);
			writeFileSync(`${cudaEngine}.json`, JSON.stringify(script));
		},
		starts: () => [...notes(cudaEngine), ...notes(engine)].filter(({ start }) => start),
		requests: () => notes(engine).filter(({ request }) => request),
	};
}
export type StandInWhisper = ReturnType<typeof installStandInWhisper>;
export type TestEngine = Pick<StandInWhisper, "app" | "modelsDir" | "remove">;

/** A voice, as 16 kHz mono WAV. */
export function speak(sentence: string, voice = "rms"): Buffer {
	const folder = mkdtempSync(join(tmpdir(), "corvalen-voice-"));
	const file = join(folder, "voice.wav");
	try {
		execFileSync("flite", ["-voice", voice, "-t", sentence, "-o", file]);
		return readFileSync(file);
	} finally {
		rmSync(folder, { recursive: true, force: true });
	}
}
