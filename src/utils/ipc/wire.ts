/** What crosses between a page and the main process, once the codec has put it together. */
export type PageRequest =
	["request", id: number, channel: string, args: unknown[]] | ["send", channel: string, args: unknown[]];
export type PageMessage =
	| PageRequest
	| ["answer", id: number, value: unknown]
	/** To these channels, too; "all" while the page's screen stands, and whoever isn't there never comes. After it, these alone. */
	| ["listens", channels: string[] | "all"];
export type MainMessage =
	| ["reply", id: number, value: unknown]
	| ["failure", id: number, message: string, code?: string]
	| ["event", channel: string, values: unknown[]]
	| ["question", id: number, channel: string, args: unknown[]];

/** Globals that exist only until the bridge script has taken them, before any script of the page runs. */
export const SEND_GLOBAL = "__corvalenSend";
/** Taken away by the main process as soon as the page exists. */
export const RECEIVE_GLOBAL = "__corvalenReceive";

/** Where the pointer holds a window: at one of its edges, or to move it. */
export type Grip = "n" | "ne" | "e" | "se" | "s" | "sw" | "w" | "nw" | "whole";
/** What the bridge script itself tells the shell. No member of `appBridge` leads here. */
export const SHELL_CHANNELS = {
	/** (url): a link or script that would open a window. */
	openWindow: "shell:open-window",
	/** (url): a link to another program, such as `mailto:`. */
	leave: "shell:leave",
	/** (press): a key with a modifier that the page left over. */
	key: "shell:key",
	/** (milliseconds): Alt was held that long, and nothing else was pressed. */
	menuKey: "shell:menu-key",
	toggleMaximized: "shell:toggle-maximized",
	/** (grip, x, y on the screen): the window follows the pointer until `dragEnd`. */
	drag: "shell:drag",
	dragEnd: "shell:drag-end",
	/** Request (key): the paths of files that the page keeps under the key. */
	filePaths: "shell:file-paths",
	/** Request (id, request): answers with the head. */
	fetch: "shell:fetch",
	/** Request (id): what has come of the body since the last one, as soon as there is something. */
	fetchNext: "shell:fetch-next",
	fetchAbort: "shell:fetch-abort",
} as const;
/** Event (boolean): whether the user may pull at the edges. */
export const RESIZABLE_EVENT = "shell:resizable";

export interface FetchRequest {
	url: string;
	method: string;
	headers: [name: string, value: string][];
	body?: Uint8Array<ArrayBuffer>;
}
export interface FetchAnswer {
	status: number;
	statusText: string;
	url: string;
	headers: [name: string, value: string][];
	hasBody: boolean;
}
