// What the programs share that prepare engines beside the application: they get the file that holds their state.
import { constants, setPriority } from "node:os";
import { setTimeout as pause } from "node:timers/promises";
import { canInstall, cureFor, forWindow, installPackages, missingPackages } from "./debian.mjs";
import { writeState } from "./speech.mjs";

export const POLL_MS = 500;

const [file] = process.argv.slice(2);
const starter = process.ppid;
export const isStarterThere = () => process.ppid === starter;
process.stdout.on("error", () => {}); // nobody reads it any more
setPriority(constants.priority.PRIORITY_LOW);

/** The application shows it. */
export const report = (change) => isStarterThere() && writeState(file, change);

/** `listAll` names what people are told to install, all at once. */
export async function demand(wanted, listAll = () => missingPackages(wanted)) {
	const isMissing = () => missingPackages(wanted).length > 0;
	// What the window waits for is installed first, and may bring these too.
	while (isMissing() && isStarterThere() && missingPackages(forWindow()).length > 0) await pause(POLL_MS);
	const tellHow = () => {
		throw new Error(`It needs more programs: ${cureFor(listAll())}`);
	};
	if (!isMissing()) return;
	if (canInstall()) await installPackages(wanted).catch(tellHow);
	else tellHow();
}
