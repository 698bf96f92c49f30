import type { BridgeEvents } from "#bridge/appBridge.ts";
import type { Answer, Asked, QuestionRow } from "#bridge/define.ts";
import type { ShellPage } from "#types/shell.ts";

/** Signals carry nothing. */
export type EventValue<C extends keyof BridgeEvents> = undefined extends BridgeEvents[C]
	? [value?: BridgeEvents[C]]
	: [value: BridgeEvents[C]];

/** What they tell is over a moment later: a dictation would begin that nobody expects any more. */
const OF_THIS_MOMENT: ReadonlySet<keyof BridgeEvents> = new Set([
	"toggle-dictation",
	"globe-key-pressed",
	"globe-key-released",
	"whisper-download-progress",
	"parakeet-download-progress",
	"model-download-progress",
	"cuda-download-progress",
	"llama-vulkan-download-progress",
]);

/** To one page. It waits until somebody there listens. */
export const sendEvent = <C extends keyof BridgeEvents>(
	page: Pick<ShellPage, "send"> | undefined,
	channel: C,
	...[value]: EventValue<C>
): void => page?.send(channel, value, OF_THIS_MOMENT.has(channel) ? () => false : undefined);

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
