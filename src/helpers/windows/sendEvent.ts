import type { BridgeEvents } from "#bridge/appBridge.ts";
import type { ShellPage } from "#types/shell.ts";

/** Signals carry nothing. */
export type EventValue<C extends keyof BridgeEvents> = undefined extends BridgeEvents[C]
	? [value?: BridgeEvents[C]]
	: [value: BridgeEvents[C]];

export const sendEvent = <C extends keyof BridgeEvents>(
	page: Pick<ShellPage, "send"> | undefined,
	channel: C,
	...value: EventValue<C>
): void => page?.send(channel, ...value);
