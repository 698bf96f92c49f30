// speechProgram.mjs FILE: installs and builds what speech needs, and keeps its state in FILE. Started by
// prepareSpeech.
import { setTimeout as pause } from "node:timers/promises";
import { demand, isStarterThere, POLL_MS, report } from "./besideApplication.mjs";
import { ENGINE, FFMPEG, HELPERS } from "./debian.mjs";
import { areHelpersThere, ensureHelpers } from "./helpers.mjs";
import { packagesForSpeech } from "./speech.mjs";
import { areSourcesThere, speechEngine } from "./speechEngine.mjs";
import { say } from "./tools.mjs";

async function prepareHelpers() {
	try {
		if (!areHelpersThere()) await demand(HELPERS, packagesForSpeech);
	} finally {
		ensureHelpers(say); // each needs other headers
	}
}

async function prepareEngine() {
	// The application looks for it when the engine is there.
	const hasFfmpeg = demand(FFMPEG, packagesForSpeech).catch(() => {});
	if (!speechEngine.isBuilt()) {
		await demand(ENGINE, packagesForSpeech);
		while (!areSourcesThere()) {
			if (!isStarterThere()) throw new Error("The packages were not installed.");
			await pause(POLL_MS);
		}
		await speechEngine.build();
	}
	await hasFfmpeg;
	await speechEngine.ensure();
}

await Promise.all([
	prepareEngine().then(
		() => report({ engine: "ready" }),
		({ message }) => report({ engine: "failed", problem: message }),
	),
	prepareHelpers().catch(({ message }) => say(`Pasting works better with our own helper. ${message}`)),
]);
