import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { compileHelper } from "./compileHelper.ts";
import type { TestEngine } from "./standInWhisper.ts";

/** How the stand-in answers; its source explains each. */
interface ParakeetScript {
	answers: { seconds?: number; text?: string; hangs?: boolean; closes?: boolean; dies?: boolean }[];
}
interface ParakeetNote {
	pid: number;
	start?: string[];
	/** The head of the message, in hexadecimal digits. */
	request?: string;
	seconds?: number;
}

/** Puts the stand-in for Parakeet's server beside the one for whisper. */
export function installStandInParakeet({ app }: Pick<TestEngine, "app">) {
	const bin = join(app.appPath, "resources", "bin");
	const path = join(bin, `sherpa-onnx-ws-${process.platform}-${process.arch}`);
	copyFileSync(resolve("tests/engines/sherpa-onnx-ws"), path);
	const guard = join(bin, `this-computer-only-${process.arch}`);
	compileHelper("this-computer-only", guard);
	const notes = (): ParakeetNote[] =>
		existsSync(`${path}.log`)
			? readFileSync(`${path}.log`, "utf8")
					.trim()
					.split("\n")
					.map((line) => JSON.parse(line) as ParakeetNote)
			: [];
	return {
		/** What keeps it to this computer. */
		guard,
		/** Also the next request of a running server follows it. */
		script: (script: ParakeetScript) => writeFileSync(`${path}.json`, JSON.stringify(script)),
		starts: () => notes().filter(({ start }) => start),
		/** Without the silence that each start ends with. */
		requests: () => notes().filter(({ request, seconds }) => request && seconds !== 1),
	};
}

/** A model is four files of any content. Its mark stands before every text that comes from it. */
export function writeParakeetModel(folder: string, mark = ""): void {
	mkdirSync(folder, { recursive: true });
	for (const part of ["encoder", "decoder", "joiner"]) writeFileSync(join(folder, `${part}.int8.onnx`), part);
	writeFileSync(join(folder, "tokens.txt"), `${mark}\n`);
}
