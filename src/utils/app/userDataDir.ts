import type { ReleaseChannel } from "./releaseChannel.ts";

const CURRENT_APP_DIR_NAME = "Corvalen";
const LEGACY_APP_DIR_NAME = "Talvenmark";

/** Each channel has a data folder of its own, so that a trial build never touches the notes of the installed one. */
export function userDataDirNames(channel: ReleaseChannel): { current: string; legacy: string } {
	const suffix = channel === "production" ? "" : `-${channel}`;
	return { current: CURRENT_APP_DIR_NAME + suffix, legacy: LEGACY_APP_DIR_NAME + suffix };
}

/** Where both folders exist nothing is merged: the current one holds newer notes. */
export const planUserDataMigration = (
	found: { currentExists?: boolean; legacyExists?: boolean } = {},
): "migrate" | "use-current" => (found.legacyExists && !found.currentExists ? "migrate" : "use-current");
