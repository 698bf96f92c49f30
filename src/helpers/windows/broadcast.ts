import type { BridgeEvents } from "#bridge/appBridge.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ShellPage, ShellWindows } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { EventValue } from "./sendEvent.ts";

type Broadcast = <C extends keyof BridgeEvents>(channel: C, ...value: EventValue<C>) => void;

/** How handlers tell every window of a change, the one that asked included. */
export interface Broadcasting {
	broadcastToWindows: Broadcast;
	/** Once the caller has its answer. */
	broadcastNextTurn: Broadcast;
}

export const createBroadcasting = (windows: Pick<ShellWindows, "broadcast">): Broadcasting => {
	const broadcastToWindows: Broadcast = (channel, ...value) => windows.broadcast(channel, ...value);
	return {
		broadcastToWindows,
		broadcastNextTurn: (channel, ...value) => void setImmediate(() => broadcastToWindows(channel, ...value)),
	};
};

/** Every window but the one that made the change, which shows it already. */
export const tellOthers = <C extends keyof BridgeEvents>(
	windows: Pick<ShellWindows, "broadcast">,
	sender: ShellPage | undefined,
	channel: C,
	...value: EventValue<C>
): void => windows.broadcast(channel, value[0], sender);

/** What else follows a request once it is answered, in the order in which it was asked for. */
export const afterAnswer = (label: string, run: () => unknown): void => {
	setImmediate(inBackground, debugLogger, label, run);
};
