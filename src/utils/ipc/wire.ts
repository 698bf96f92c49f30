/** What crosses between a page and the main process, once the codec has put it together. */
export type PageMessage =
	["request", id: number, channel: string, args: unknown[]] | ["send", channel: string, args: unknown[]];
export type MainMessage =
	| ["reply", id: number, value: unknown]
	| ["failure", id: number, message: string, code?: string]
	| ["event", channel: string, values: unknown[]];

/** Globals that exist only until the bridge script has taken them, before any script of the page runs. */
export const SEND_GLOBAL = "__corvalenSend";
/** Taken away by the main process as soon as the page exists. */
export const RECEIVE_GLOBAL = "__corvalenReceive";
