import type { ServerKeyRole } from "#bridge/contract/keys.ts";
import { isSameServer } from "#utils/catalogue/ownServer.ts";
import type { SaveResult } from "./environmentKeys.ts";
import type { EnvironmentManager } from "./environmentManager.ts";

const MEMBERS = {
	speech: "CustomTranscriptionKey",
	textAgent: "TextAgentCustomKey",
} as const satisfies Record<ServerKeyRole, string>;
type Member = (typeof MEMBERS)[ServerKeyRole];
export type ServerKeyStore = Pick<EnvironmentManager, `get${Member}` | `get${Member}Server`>;

/** The key that was typed for this server of the user's own. No other one ever gets it. */
export function findServerKey(store: ServerKeyStore, role: ServerKeyRole, address: string): string {
	const typedFor = store[`get${MEMBERS[role]}Server`](); // earlier versions didn't write it down
	return !typedFor || isSameServer(address, typedFor) ? store[`get${MEMBERS[role]}`]() : "";
}

export function saveServerKey(
	store: Pick<EnvironmentManager, `save${Member}` | `save${Member}Server`>,
	role: ServerKeyRole,
	key: string,
	server: string,
): SaveResult {
	const member = MEMBERS[role];
	store[`save${member}`](""); // a crash in between must not leave the old key with the new server
	store[`save${member}Server`](server);
	return store[`save${member}`](key);
}
