import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import type { LiveCallSession, LiveCallSnapshot } from "#types/liveCall.ts";
import { parseCallTime } from "#utils/chat/callTime.ts";
import { readLiveCallRange } from "#utils/chat/liveCallText.ts";
import { formatClock } from "#utils/lib/formatClock.ts";
import type { AgentToolSpec } from "./agentLoop.ts";

export type LiveCall = LiveCallSnapshot & { meta: LiveCallSession };
export const isLiveCall = (snapshot: LiveCallSnapshot | null | undefined): snapshot is LiveCall =>
	Boolean(snapshot?.meta.sessionId);

/** Null when it can't be read. */
export async function readLiveCallSnapshot(): Promise<LiveCallSnapshot | null> {
	const answer = await bridge.liveCallGetSnapshot().catch(() => null);
	return answer?.success ? answer.snapshot : null;
}

const time = (description: string) => ({ type: "string", description });

export const readLiveCallTool: AgentToolSpec = {
	name: "read_live_call",
	readOnly: true,
	description:
		'Read part of the live call attached to the question, between two call times. Use it when the attached transcript says an earlier part did not fit and the question needs it. Times are call times such as "0:00" or "12:30".',
	parameters: {
		type: "object",
		properties: {
			from: time('Start, as a call time, e.g. "0:00"'),
			to: time('End, as a call time, e.g. "5:00"'),
		},
		required: ["from", "to"],
	},
	execute: async (args, { maxChars }) => {
		const [from, to] = [parseCallTime(args.from), parseCallTime(args.to)];
		if (from === null || to === null || to < from) {
			const content = 'Error: give "from" and "to" as call times like "0:00" and "5:00", from first.';
			return { ok: false, content, display: i18n.t("chat.harness.tools.failed") };
		}
		const snapshot = await readLiveCallSnapshot();
		if (!isLiveCall(snapshot)) {
			const display = i18n.t("chat.harness.tools.liveNoCall");
			return { ok: false, content: "Error: there is no live call to read.", display };
		}
		const { meta, segments } = snapshot;
		const { text } = readLiveCallRange({ meta, segments, fromSeconds: from, toSeconds: to, maxChars });
		const range = { from: formatClock(from), to: formatClock(to) };
		return {
			ok: true,
			content: text,
			display: i18n.t("chat.harness.tools.liveRange", range),
			noteIds: meta.noteId === null ? [] : [meta.noteId],
		};
	},
};
