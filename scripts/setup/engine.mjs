// Servers of ours that are compiled on the user's computer.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
	closeSync,
	copyFileSync,
	existsSync,
	fsyncSync,
	mkdirSync,
	openSync,
	renameSync,
	rmSync,
	writeFileSync,
} from "node:fs";
import { arch, availableParallelism, platform } from "node:os";
import { join } from "node:path";
import { alone, cache, read, root, run, timed } from "./tools.mjs";

/** For every processor of the last ten years: the engine may be copied to another computer with its user's files. */
const OPTIONS = ["-DCMAKE_BUILD_TYPE=Release", "-DBUILD_SHARED_LIBS=OFF", "-DGGML_NATIVE=OFF"];

export class Engine {
	#recipe;
	#name;
	/** Where the application looks for it. */
	#file;
	/** Says what we have put there. One without it is the user's own and stays. */
	#mark;
	#version;

	/**
	 * `package` tells version and integrity of the sources, `prepareSources` answers the folder where they lie; one that
	 * it makes belongs into the folder that it is given. `changes` is what it writes into them.
	 */
	constructor(recipe) {
		this.#recipe = recipe;
		this.#name = `${recipe.program}-${platform()}-${arch()}`;
		this.#file = join(root, "resources", "bin", this.#name);
		this.#mark = `${this.#file}.version`;
	}

	isThere() {
		return existsSync(this.#file) && (!existsSync(this.#mark) || read(this.#mark) === this.#getVersion());
	}
	/** Perhaps by another clone. */
	isBuilt() {
		return this.isThere() || existsSync(this.#getBuilt());
	}

	/** Wants cmake, make and g++. */
	async build() {
		const built = this.#getBuilt();
		const isDone = () => this.isThere() || (existsSync(built) && works(built));
		const build = () => timed(`Built the ${this.#recipe.title}`, () => this.#compile(built));
		await alone(`${built}.lock`, isDone, build).catch(({ message }) => {
			writeFileSync(`${built}.log`, message);
			throw new Error(`It could not be built, as ${built}.log tells. The next start tries again.`);
		});
	}

	/** Answers the program, which is built when no clone has done it yet. */
	async ensure() {
		await this.build();
		if (this.isThere()) return this.#file;
		mkdirSync(join(root, "resources", "bin"), { recursive: true });
		const copy = `${this.#file}.${process.pid}`;
		copyFileSync(this.#getBuilt(), copy);
		nameFinished(copy, this.#file);
		writeFileSync(this.#mark, this.#getVersion());
		return this.#file;
	}

	/** Another one when the sources or the way to compile them change. */
	#getVersion() {
		if (this.#version) return this.#version;
		const { changes = "", package: getPackage } = this.#recipe;
		const { version, integrity } = getPackage();
		const hash = createHash("sha256").update(integrity + this.#getOptions() + changes);
		this.#version = `${version}-${hash.digest("hex").slice(0, 8)}`;
		return this.#version;
	}
	#getOptions() {
		return [...OPTIONS, ...this.#recipe.options];
	}
	#getBuilt() {
		return join(cache, "engines", this.#getVersion(), this.#name);
	}

	async #compile(target) {
		const { program, prepareSources } = this.#recipe;
		const folder = `${target}.build`;
		const compile = async () => {
			const sources = await prepareSources(folder);
			await run("cmake", ["-S", sources, "-B", folder, ...this.#getOptions()]);
			const parallel = ["--parallel", String(availableParallelism())];
			await run("cmake", ["--build", folder, "--target", program, ...parallel]);
			if (!works(join(folder, "bin", program))) throw new Error(`${program} doesn't start.`);
		};
		const wasBegun = existsSync(folder);
		await compile().catch((error) => {
			if (!wasBegun) throw error;
			// It went on where an earlier build was interrupted, perhaps in the middle of a file, or in another clone.
			rmSync(folder, { recursive: true });
			return compile();
		});
		nameFinished(join(folder, "bin", program), target);
		rmSync(folder, { recursive: true });
	}
}

const works = (program) => spawnSync(program, ["--help"], { stdio: "ignore" }).status === 0;

/** Whole on the disk before it gets its name, also when the power fails. */
function nameFinished(file, target) {
	const descriptor = openSync(file, "r");
	fsyncSync(descriptor);
	closeSync(descriptor);
	renameSync(file, target);
}
