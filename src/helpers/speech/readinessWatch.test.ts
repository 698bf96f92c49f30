/*
 * Runs ReadinessWatch against a temporary application folder, a test store and fakes for the
 * engines and downloads. The fakes read shared mutable objects on each call, so a test changes the
 * world by changing an object, a setting or the set-up's state file, and then lets the poll or a
 * direct look notice it. What the windows would hear is collected in a list in the order it was
 * told. Loads and builds of engines are checked by the calls or the file they leave behind.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { SpeechReadiness, SpeechSetup } from "#types/speechReadiness.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { byService, onThisComputer, type SpeechHearer, settingsOf } from "#utils/speech/whoHears.ts";
import { type ReadinessNeeds, ReadinessWatch } from "./readinessWatch.ts";

afterEach(() => void vi.useRealTimers());

/** An application folder, its set-up's state, and what windows are told. */
function start() {
	// Only the intervals are faked, so a test decides when a poll falls due. File reads and child
	// processes need real time, and the last test waits with a real setTimeout.
	vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
	const folder = temporaryFolder();
	const file = join(folder, "setup.json");
	// The fakes below read this at each call, so assigning to it takes effect at the next look.
	const found = { installed: false, downloaded: false, hasLanguage: false };
	const told: [channel: string, readiness: SpeechReadiness][] = [];
	const startServer = vi.fn<ReadinessNeeds["whisperManager"]["startServer"]>();
	const prewarmServer = vi.fn<ReadinessNeeds["modelManager"]["prewarmServer"]>();
	const jobs: Pick<DownloadJob, "id" | "receivedBytes" | "totalBytes">[] = [];
	const { store } = openTestStore();
	// With this path set, the constructor starts polling and fetches the first model. The tests
	// also change this object later, which works because the watch keeps a reference to it.
	const env: Record<string, string> = { CORVALEN_SETUP_STATE: file };
	const writeState = (state: Partial<SpeechSetup>) => writeFileSync(file, JSON.stringify(state));
	const watch = new ReadinessWatch({
		app: { appPath: folder, resourcesPath: null, dataPath: folder },
		whisperManager: {
			checkWhisperInstallation: async () => ({ installed: found.installed, working: true }),
			checkModelStatus: async (model) => ({ success: true, model, downloaded: found.downloaded }),
			getModelPath: (model) => `/models/${model}.bin`,
			startServer,
			listWhisperModels: async () => ({ success: true, models: [], cache_dir: "/models" }),
			// Never settles, so a download that is begun here neither finishes nor fails during a
			// test. Progress comes from `jobs` alone.
			downloadWhisperModel: () => new Promise(() => {}),
		},
		parakeetManager: {
			checkParakeetInstallation: async () => ({ installed: true, working: true }),
			checkModelStatus: async (model) => ({ success: true, model, downloaded: model === "tdt" }),
			getModelPath: (model) => `/parakeet/${model}`,
			startServer,
		},
		databaseManager: store,
		modelManager: { isModelDownloaded: async () => found.hasLanguage, prewarmServer },
		downloadRegistry: { list: () => jobs as DownloadJob[] },
		ffmpeg: { getFFmpegPath: () => "/bin/ffmpeg" },
		speechSettings: { getWhisperVadOptionsForContext: vi.fn<() => never>() },
		broadcastToWindows: (channel, ...values) => void told.push([channel, values[0] as SpeechReadiness]),
		env,
	});
	const choose = (hearer: SpeechHearer) => store.setKeptSettings({ ...KEPT_SETTINGS, ...settingsOf(hearer) });
	return { folder, found, jobs, told, startServer, prewarmServer, env, choose, writeState, watch };
}

test("windows hear how it goes on, and the engine starts as soon as it can", async () => {
	const { found, jobs, told, startServer, choose, writeState, watch } = start();
	// Changes the world, lets one poll run and answers what it told. Each call must bring a
	// different readiness: the same one isn't broadcast again, and the wait would run out.
	const pass = async (change: Partial<typeof found>) => {
		Object.assign(found, change);
		writeState({ engine: "building" });
		const before = told.length;
		vi.advanceTimersByTime(1000);
		await vi.waitFor(() => expect(told).toHaveLength(before + 1));
		return told.at(-1)?.[1];
	};
	expect(await pass({})).toEqual({ state: "building" });
	jobs.push({ id: "whisper:base", receivedBytes: 40, totalBytes: 100 });
	// The state file still says that the engine is building, but it isn't read once the engine is
	// installed, so the download decides.
	expect(await pass({ installed: true })).toEqual({ state: "fetching", received: 40, total: 100 });
	// A plain look tells the windows nothing, so these checks don't disturb the counting in
	// `pass`.
	expect(await watch.look(onThisComputer("whisper", "small"))).toMatchObject({
		what: "model",
		reason: "absent", // nobody fetches that one
	});
	choose(byService());
	expect(await watch.look()).toEqual({ state: "ready" }); // nothing is waited for here
	choose(onThisComputer("nvidia", "tdt"));
	expect(await watch.look()).toEqual({ state: "ready" });
	expect(await watch.look(onThisComputer("nvidia", "other"))).toMatchObject({
		detail: "/parakeet/other",
	});
	choose(onThisComputer("whisper", "base"));
	expect(await pass({ downloaded: true })).toEqual({ state: "ready" });
	await vi.waitFor(() => expect(startServer).toHaveBeenCalledOnce());
	// With speech ready and no one asking for a language model, the poll stops itself.
	await vi.waitFor(() => expect(vi.getTimerCount()).toBe(0));

	// A job left in the list would make the missing model count as being fetched instead of
	// absent.
	jobs.length = 0;
	watch.watch(); // somebody has removed a model
	expect(await pass({ downloaded: false })).toMatchObject({ what: "model", reason: "absent" });
	expect(await pass({ downloaded: true })).toEqual({ state: "ready" });
});

test("of models that are chosen quickly one after the other, the last one is loaded", async () => {
	const { found, startServer, choose, watch } = start();
	Object.assign(found, { installed: true, downloaded: true });
	let finishFirst = () => {};
	// The first load hangs until the test ends it, so the later choices pile up behind it.
	startServer.mockReturnValueOnce(
		new Promise((resolve) => {
			finishFirst = () => resolve({ success: true, port: 1 });
		}),
	);
	// The first look only sets the starting point, so "base" isn't loaded. "medium" starts at once
	// and hangs; "large" and "small" each queue a load.
	for (const model of ["base", "medium", "large", "small"]) {
		choose(onThisComputer("whisper", model));
		await watch.lookForSpeech();
	}
	finishFirst();
	await vi.waitFor(() => expect(startServer).toHaveBeenCalledTimes(3));
	// A queued load reads the choice when its turn comes. Both that waited find "small", so
	// "large" is never loaded.
	expect(startServer.mock.calls.map(([model]) => model)).toEqual(["medium", "small", "small"]);
});

test("windows hear how far the chosen language model is, and it is loaded when it is there", async () => {
	const { folder, found, jobs, told, prewarmServer, env, watch } = start();
	// An empty file under this name is enough to count as an engine, since looking for it doesn't
	// run it.
	const engine = join(folder, "resources", "bin", `llama-server-${process.platform}-${process.arch}`);
	mkdirSync(dirname(engine), { recursive: true });
	writeFileSync(engine, "");
	// The speech engine's readiness is told in the same list, so the last entry needn't be about
	// language.
	const ofLanguage = () => told.findLast(([channel]) => channel.startsWith("text"))?.[1];
	expect(await watch.lookForLanguage()).toEqual({ state: "ready" }); // none is chosen
	Object.assign(env, { CLEANUP_PROVIDER: "local", LOCAL_CLEANUP_MODEL: "gemma" });
	expect(await watch.lookForLanguage()).toMatchObject({ what: "model", reason: "absent" });
	jobs.push({ id: "llm:gemma", receivedBytes: 7, totalBytes: 10 });
	// The poll includes the language model because lookForLanguage has been called before.
	vi.advanceTimersByTime(1000);
	await vi.waitFor(() => expect(ofLanguage()).toEqual({ state: "fetching", received: 7, total: 10 }));
	found.hasLanguage = true;
	vi.advanceTimersByTime(1000);
	await vi.waitFor(() => expect(ofLanguage()).toEqual({ state: "ready" }));
	// One load only: the first "ready" above had nothing before it to compare with, and later
	// looks find the same model still ready.
	expect(prewarmServer.mock.calls).toEqual([["gemma"]]);
});

test("the language engine is built once, for those who use it, after the speech engine", async () => {
	const { folder, found, told, writeState, watch } = start();
	const program = join(folder, "scripts", "setup", "languageProgram.mjs");
	const begun = join(folder, "begun");
	mkdirSync(join(folder, "scripts", "setup"), { recursive: true });
	// Stands in for the build and appends the path it is given. A second run would leave the path
	// twice, which the comparison with the whole file further down would notice.
	writeFileSync(program, `import("node:fs").then((fs) => fs.appendFileSync("${begun}", process.argv[2]));`);
	// The poll's work isn't awaited by anybody, so real time is given for its file reads to end.
	const pass = async () => {
		vi.advanceTimersByTime(1000);
		await new Promise((resolve) => setTimeout(resolve, 50));
	};
	Object.assign(found, { installed: true, downloaded: true });
	writeState({ engine: "ready", language: { engine: "building" } });
	await pass();
	await vi.waitFor(() => expect(vi.getTimerCount()).toBe(0)); // nobody has asked for it

	writeState({ engine: "building", language: { engine: "building" } });
	// Asking marks the engine as wanted, but the build waits while the speech engine is building.
	// As the answer isn't "ready", the stopped poll starts again too.
	expect(await watch.lookForLanguage()).toEqual({ state: "building" });
	await pass();
	expect(existsSync(begun)).toBe(false);
	writeState({ engine: "ready", language: { engine: "building" } });
	await pass();
	await vi.waitFor(() => expect(existsSync(begun)).toBe(true));
	// The build is marked as begun by now, so neither this look nor the next poll may start
	// another, though the state still says "building".
	await watch.lookForLanguage();
	await pass();

	const engine = join(folder, "resources", "bin", `llama-server-${process.platform}-${process.arch}`);
	mkdirSync(dirname(engine), { recursive: true });
	writeFileSync(engine, "");
	writeState({ engine: "ready", language: { engine: "ready" } });
	await pass();
	await vi.waitFor(() => expect(told.at(-1)).toEqual(["text-readiness-changed", { state: "ready" }]));
	await vi.waitFor(() => expect(vi.getTimerCount()).toBe(0));
	expect(readFileSync(begun, "utf8")).toBe(join(folder, "setup.json"));

	// Without the file the state decides again, and the set-up's problem is passed on as the
	// detail.
	rmSync(engine);
	writeState({ engine: "ready", language: { engine: "failed", problem: "No git" } });
	expect(await watch.lookForLanguage()).toMatchObject({ reason: "failed", detail: "No git" });
});
