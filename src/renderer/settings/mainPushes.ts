/*
 * Carries settings from this window to the main process, guided by the table of stored settings.
 * Each row may name a function that sends it, a failure text and whether the environment is to be
 * saved. Sending goes through a guard that logs failures and never rejects, so one refused setting
 * doesn't hold up the others.
 */
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { pick } from "./pick.ts";
import { scheduleEnvSave } from "./secretHandOff.ts";
import { type SettingsValues, STORED_KEYS, type StoredKey, storedRow } from "./settingsState.ts";

/** One failing step leaves the window's own values in force, and the next step runs. */
export async function guarded(failure: string, step: () => unknown): Promise<void> {
	try {
		const answer = await step();
		// An answer with success set to false is thrown into the catch below, so refusals and real
		// errors are logged alike.
		if (answer instanceof Object && "success" in answer && answer.success === false) {
			throw new Error("error" in answer ? String(answer.error) : "Refused");
		}
	} catch (error) {
		logger.warn(failure, { error: errorMessage(error) }, "settings");
	}
}

/** Tells the main process of settings as their rows say. A failure is only logged. */
export async function tellMain(
	keys: readonly StoredKey[],
	state: SettingsValues,
	occasion = "",
): Promise<void> {
	const told = new Map<unknown, Promise<void>>();
	for (const key of keys) {
		const { tellMain: tell, failure = `Failed to sync ${key}`, savesEnv } = storedRow(key);
		// Stands before the check below, so a row without a sender still gets its save.
		if (savesEnv) scheduleEnvSave();
		if (!tell || told.has(tell)) continue;
		// Rows sharing a sender are told once, with the values of the whole group, even those not
		// among the keys.
		const group = STORED_KEYS.filter((other) => storedRow(other).tellMain === tell);
		const push = guarded(failure + occasion, () => tell(bridge, state[key], pick(state, group)));
		told.set(tell, push);
	}
	await Promise.all(told.values());
}

export const tellMainAtStart = (state: SettingsValues): Promise<void> =>
	tellMain(
		STORED_KEYS.filter((key) => storedRow(key).isToldAtStart),
		state,
		" on startup",
	);
