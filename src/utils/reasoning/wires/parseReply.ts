import { textOf } from "#utils/chat/loose.ts";
import { recordOf, recordsIn } from "#utils/reasoning/providerWire.ts";

function parse(text: string): unknown {
	try {
		return JSON.parse(text);
	} catch {
		return undefined;
	}
}

/** A server's answer, also where it came piece by piece; undefined when it is no JSON. */
export const parseReply = (text: string): unknown => parse(text) ?? joinStream(text);

function joinStream(sent: string): unknown {
	const lines = sent.split("\n").filter((line) => /^data: *\{/.test(line));
	if (lines.length === 0) return undefined;
	const events = lines.map((line) => recordOf(parse(line.slice(5))));
	const failure = events.find(({ error }) => error);
	if (failure) return failure;
	const choices = events.flatMap((event) => recordsIn(event.choices));
	const finish_reason = choices.findLast((choice) => choice.finish_reason)?.finish_reason;
	if (!finish_reason && !/^data: *\[DONE\]/m.test(sent)) return { error: "The response stream ended early" };
	const content = choices.map(({ delta }) => textOf(recordOf(delta).content)).join("");
	const { usage } = events.findLast((event) => event.usage) ?? {};
	return { choices: [{ message: { content }, finish_reason }], usage };
}
