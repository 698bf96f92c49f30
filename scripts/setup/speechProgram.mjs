// speechProgram.mjs FILE: installs, builds and fetches what speech needs, and keeps its state in FILE. Started by
// prepareSpeech.
import { constants, setPriority } from "node:os";
import { setTimeout as pause } from "node:timers/promises";
import { canInstall, cureFor, ENGINE, FFMPEG, HELPERS, installPackages, missingPackages } from "./debian.mjs";
import { areSourcesThere, ensureEngine, isEngineBuilt } from "./engine.mjs";
import { areHelpersThere, ensureHelpers } from "./helpers.mjs";
import { fetchModel, isModelThere, isNetworkFault, model, receivedOf } from "./model.mjs";
import { currentState, packagesForSpeech, writeState } from "./speech.mjs";
import { alone, say, timed } from "./tools.mjs";

const POLL_MS = 500;
const OFFLINE_MS = 30_000;
const OFFLINE =
	"The speech model (142 MB) can't be fetched without a network. Recordings are kept, and it goes on by itself.";

const [file] = process.argv.slice(2);
const starter = process.ppid;
const isStarterThere = () => process.ppid === starter;
process.stdout.on("error", () => {}); // nobody reads it any more
setPriority(constants.priority.PRIORITY_LOW);

const state = currentState();
const problems = {};
function report(part, value, problem) {
	problems[part] = problem;
	writeState(file, Object.assign(state, { [part]: value, problem: problems.engine ?? problems.model }));
}
const said = new Set();
function sayOnce(line) {
	if (!said.has(line)) say(line);
	said.add(line);
}
/** What one part lacks doesn't keep the others waiting. */
async function attempt(work, part) {
	try {
		await work();
		if (part) report(part, "ready");
	} catch ({ message }) {
		sayOnce(message);
		if (part) report(part, "failed", message);
	}
}

async function demand(wanted) {
	const tellHow = () => {
		throw new Error(`Speech and pasting need more programs: ${cureFor(packagesForSpeech())}`);
	};
	if (missingPackages(wanted).length === 0) return;
	if (canInstall()) await installPackages(wanted).catch(tellHow);
	else tellHow();
}

async function prepareHelpers() {
	if (!areHelpersThere()) await demand(HELPERS);
	ensureHelpers(sayOnce);
}

async function prepareEngine() {
	if (!isEngineBuilt()) await demand(ENGINE);
	while (!isEngineBuilt() && !areSourcesThere()) {
		if (!isStarterThere()) throw new Error("The packages were not installed.");
		await pause(POLL_MS);
	}
	await ensureEngine();
}

async function prepareModel() {
	const watch = setInterval(() => {
		const received = receivedOf(model.target);
		if (received <= state.received) return;
		state.received = received;
		report("model", "fetching");
	}, POLL_MS);
	const fetching = () => timed("Fetched the speech model", fetchUntilThere);
	await alone(`${model.target}.lock`, isModelThere, fetching).finally(() => clearInterval(watch));
}

async function fetchUntilThere() {
	for (;;) {
		const before = receivedOf(model.target);
		try {
			return await fetchModel(model);
		} catch (error) {
			if (!isNetworkFault(error) || !isStarterThere()) throw error;
		}
		const hasMore = receivedOf(model.target) > before;
		if (!hasMore) {
			sayOnce(OFFLINE);
			report("model", "offline", OFFLINE);
		}
		await pause(hasMore ? POLL_MS : OFFLINE_MS);
	}
}

await Promise.all([
	attempt(prepareModel, "model"),
	attempt(prepareHelpers),
	attempt(prepareEngine, "engine"),
	attempt(() => demand(FFMPEG)),
]);
