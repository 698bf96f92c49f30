/*
 * Gathers the tables of the contract into one object and derives from it the types of the bridge
 * between windows and the application. MembersOf and EventsOf read the members and events out of
 * each table; these are merged into one flat interface each. A table that is added to `contract`
 * therefore shows up in both interfaces without further changes here.
 */
import type { AbsentMembers } from "./contract/absent.ts";
import { agent } from "./contract/agent.ts";
import { app } from "./contract/app.ts";
import { brews } from "./contract/brews.ts";
import { calendar } from "./contract/calendar.ts";
import { cloud } from "./contract/cloud.ts";
import { conversations } from "./contract/conversations.ts";
import { diagnostics } from "./contract/diagnostics.ts";
import { dictation } from "./contract/dictation.ts";
import { engines } from "./contract/engines.ts";
import { folders } from "./contract/folders.ts";
import { hotkeys } from "./contract/hotkeys.ts";
import { integrations } from "./contract/integrations.ts";
import { keys } from "./contract/keys.ts";
import { liveCall } from "./contract/liveCall.ts";
import { meetings } from "./contract/meetings.ts";
import { models } from "./contract/models.ts";
import { notes } from "./contract/notes.ts";
import { notices } from "./contract/notices.ts";
import { reasoning } from "./contract/reasoning.ts";
import { smallWindows } from "./contract/smallWindows.ts";
import { streaming } from "./contract/streaming.ts";
import { transcriptions } from "./contract/transcriptions.ts";
import { updates } from "./contract/updates.ts";
import { windows } from "./contract/windows.ts";
import type { EventsOf, MembersOf } from "./define.ts";

/** Every table of the contract. The bridge object, the accepted channels and the tests are made from it. */
export const contract = {
	windows,
	dictation,
	transcriptions,
	notes,
	folders,
	brews,
	conversations,
	keys,
	reasoning,
	engines,
	models,
	streaming,
	meetings,
	liveCall,
	agent,
	calendar,
	integrations,
	notices,
	smallWindows,
	hotkeys,
	updates,
	cloud,
	diagnostics,
	app,
};
export type Contract = typeof contract;
export type DomainName = keyof Contract;

/**
 * Turns a union into an intersection: each part becomes the parameter of a function, and a type
 * inferred from several parameters has to satisfy them all. `{ a: X } | { b: Y }` becomes `{ a: X
 * } & { b: Y }`, which an interface can extend.
 */
type Joined<U> = (U extends unknown ? (member: U) => void : never) extends (member: infer I) => void
	? I
	: never;
/**
 * The mapped type holds the members by domain; indexing it with all the names drops the domains
 * and leaves a union of their members. Windows thus see one flat object, and names must not clash
 * between domains.
 */
type Members = { [D in DomainName]: MembersOf<Contract[D]> }[DomainName];
type Events = { [D in DomainName]: EventsOf<Contract[D]> }[DomainName];

/** What a window finds at `window.appBridge`. */
export interface AppBridge extends Joined<Members>, AbsentMembers {}
/** Channel to payload: whoever sends an event to windows is held to it. */
export interface BridgeEvents extends Joined<Events> {}
