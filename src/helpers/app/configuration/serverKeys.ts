import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { isSameServer, originOf } from "#utils/catalogue/ownServer.ts";
import type { SaveResult } from "./environmentKeys.ts";
import type { EnvironmentManager } from "./environmentManager.ts";

const MEMBERS = {
	speech: "CustomTranscriptionKey",
	text: "TextAgentCustomKey",
} as const satisfies Record<EngineRole, string>;
type Member = (typeof MEMBERS)[EngineRole];
export type ServerKeyStore = Pick<
	EnvironmentManager,
	`get${Member}` | `get${Member}Server` | "getLeftServerKeys"
>;

/** Whoever comes back to a server needn't type its key again. */
const readLeftKeys = (store: ServerKeyStore) => new URLSearchParams(store.getLeftServerKeys());
/** Stored with the keys, so these names stay. */
const OWNERS = { speech: "speech", text: "textAgent" } as const satisfies Record<EngineRole, string>;
const nameOf = (role: EngineRole, server: string) => `${OWNERS[role]} ${originOf(server)}`;

/** The key that was typed for this server of the user's own. No other one ever gets it. */
export function findServerKey(store: ServerKeyStore, role: EngineRole, address: string): string {
	const typedFor = store[`get${MEMBERS[role]}Server`](); // earlier versions didn't write it down
	const isPresent = !typedFor || isSameServer(address, typedFor);
	return (
		(isPresent && store[`get${MEMBERS[role]}`]()) || readLeftKeys(store).get(nameOf(role, address)) || ""
	);
}

/** No key removes that of the present server, and brings back the one that another server had before it was left. */
export function saveServerKey(
	store: ServerKeyStore &
		Pick<EnvironmentManager, `save${Member}` | `save${Member}Server` | "saveLeftServerKeys">,
	role: EngineRole,
	key: string,
	server: string,
): SaveResult {
	const member = MEMBERS[role];
	const former = store[`get${member}Server`](); // empty after a choice that names no server
	const formerKey = store[`get${member}`](); // empty, too, while the keyring is locked
	const isMove = !isSameServer(former, server);
	const leftKeys = readLeftKeys(store);
	const next = key || (isMove && leftKeys.get(nameOf(role, server))) || "";
	if (isMove && former && formerKey) leftKeys.set(nameOf(role, former), formerKey);
	leftKeys.delete(nameOf(role, server)); // whoever removes its key has removed it everywhere
	if (leftKeys.toString() !== store.getLeftServerKeys()) store.saveLeftServerKeys(leftKeys.toString());
	store[`save${member}`](""); // a crash in between must not leave the old key with the new server
	store[`save${member}Server`](server);
	return store[`save${member}`](next);
}
