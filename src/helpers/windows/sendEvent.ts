import { type BridgeEvents, contract } from "#bridge/appBridge.ts";
import type { Answer, Asked, QuestionRow, Row } from "#bridge/define.ts";
import type { ShellPage } from "#types/shell.ts";

/** Signals carry nothing. */
export type EventValue<C extends keyof BridgeEvents> = undefined extends BridgeEvents[C]
	? [value?: BridgeEvents[C]]
	: [value: BridgeEvents[C]];

const LIVES = new Map<string, number | undefined>(
	Object.values(contract)
		.flatMap((table): Row[] => Object.values(table))
		.flatMap((row) => (row.kind === "event" ? [[row.channel, row.lifeMs]] : [])),
);
/** Whether somebody still wants an event that its page could have taken since then. */
export const isStillWanted = (channel: keyof BridgeEvents, since: number): boolean =>
	Date.now() - since < (LIVES.get(channel) ?? Number.POSITIVE_INFINITY);

/** To one page. It waits until somebody there listens. */
export const sendEvent = <C extends keyof BridgeEvents>(
	page: Pick<ShellPage, "send"> | undefined,
	channel: C,
	...[value]: EventValue<C>
): void => {
	const sentAt = Date.now();
	page?.send(channel, value, () => isStillWanted(channel, sentAt));
};

/** What is wrong with this computer, to one page. It waits only as long as it is true: the user may have mended it meanwhile. */
export const sendWhileTrue = (
	page: Pick<ShellPage, "send"> | undefined,
	channel: "accessibility-missing" | "linux-ptt-permission-denied",
	isTrue: () => boolean,
): void => page?.send(channel, undefined, isTrue);

/** Undefined when there is no such page, or nobody in it answers in time. */
export const askPage = async <R extends QuestionRow>(
	page: Pick<ShellPage, "ask"> | undefined,
	{ channel, limitMs }: R,
	...about: Asked<R>
): Promise<Answer<R> | undefined> => (await page?.ask(channel, about, limitMs)) as Answer<R> | undefined;
