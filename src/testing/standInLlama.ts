import {
	chmodSync,
	copyFileSync,
	existsSync,
	mkdirSync,
	readFileSync,
	truncateSync,
	writeFileSync,
} from "node:fs";
import { dirname, join, resolve } from "node:path";
import { temporaryFolder } from "./temporaryFolder.ts";

/** How the stand-in behaves; its source explains each. */
interface LlamaScript {
	dies?: { code?: number; signal?: string; errors?: string };
	loadingMs?: number;
	ignoresTerm?: boolean;
	isUnhealthy?: boolean;
	answers?: {
		to?: string;
		text?: string;
		thoughts?: string;
		finish?: string;
		afterMs?: number;
		status?: number;
		body?: string;
	}[];
}
interface LlamaNote {
	pid: number;
	start?: string[];
	env?: Record<string, string>;
	request?: Record<string, unknown>;
}

/** The stand-in for llama-server in an application folder of its own. */
export function installStandInLlama(folder: string = temporaryFolder()) {
	const app = { appPath: join(folder, "app"), resourcesPath: null, dataPath: join(folder, "data") };
	const modelsDir = join(folder, "models");
	mkdirSync(modelsDir, { recursive: true });
	const install = (path: string) => {
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(join(dirname(path), "package.json"), "{}"); // else it takes the application's own for its kind of script
		copyFileSync(resolve("tests/engines/llama-server"), path);
		chmodSync(path, 0o755);
		return {
			path,
			/** Also the next request of a running server follows it. */
			script: (script: LlamaScript) => writeFileSync(`${path}.json`, JSON.stringify(script)),
			notes: (): LlamaNote[] =>
				existsSync(`${path}.log`)
					? readFileSync(`${path}.log`, "utf8")
							.trim()
							.split("\n")
							.map((line) => JSON.parse(line) as LlamaNote)
					: [],
		};
	};
	const cpu = install(
		join(app.appPath, "resources", "bin", `llama-server-${process.platform}-${process.arch}`),
	);
	return {
		app,
		modelsDir,
		...cpu,
		starts: () => cpu.notes().flatMap(({ start }) => (start ? [start.join(" ")] : [])),
		requests: () => cpu.notes().flatMap(({ request }) => (request ? [request] : [])),
		/** The build for graphics cards. */
		installVulkan: () => install(join(app.dataPath, "bin", "llama-vulkan", "llama-server-vulkan")),
		addModel: (fileName: string) => {
			const path = join(modelsDir, fileName);
			writeFileSync(path, "");
			truncateSync(path, 1_000_001); // sparse
			return path;
		},
	};
}
