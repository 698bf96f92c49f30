import { recordOf, textOf } from "#utils/chat/loose.ts";
import { answerIn } from "#utils/reasoning/reasoningText.ts";
import { FENCES, withoutFence } from "#utils/reasoning/withoutFence.ts";

const MAY_HOLD_MORE = /<|\[TOOL_|"name"|^\s*(?:`{3}|~{3}|\[?\s*\{)/;
/** By which models begin and end a call. A server that doesn't know them hands them on as words. */
const CALL_MARK = /<\/?tool_calls?>|\[\/?TOOL_CALLS\]|<\|python_tag\|>/;
const CALL = /^\s*(?:\[?\s*\{|<function=|[\w-]+(?:\[ARGS\])?\{|[\w-]+\.call\()/;
const NAME = /^[^\S\n]*(?:\[\s*)?\{[^{}]*(?:\{\s*)?"name"\s*:\s*"([\w-]+)"/m;
const NAMED = /^\s*([\w-]+)(?:\[ARGS\])?(\{[\s\S]*)/;
/** `search_notes.call(query="garden", limit=3)` */
const CALLED = /^\s*([\w-]+)\.call\(([\s\S]*)\)\s*$/;
/** Code has none, but for its remarks. */
const SENTENCE =
	/\[\[(?:note|t):|[。！？]|^(?![ \t]*(?:#|\/[/*]|--|\$))(?=.*\p{L} \p{L}).*\p{L}{2}[*_)"”]*[.!?](?:\s|$)/mu;

interface WrittenCall {
	name: string;
	args: unknown;
}
function callsIn(text: string): WrittenCall[] {
	const [, named, given] = NAMED.exec(text) ?? [];
	if (named) return [{ name: named, args: given }];
	const [, called, list = ""] = CALLED.exec(text) ?? [];
	if (called) return [{ name: called, args: `{${list.replace(/(^|,)\s*(\w+)\s*=/g, '$1"$2":')}}` }];
	try {
		return [JSON.parse(text) as unknown].flat().map((one) => {
			const call = { ...recordOf(one), ...recordOf(recordOf(one).function) };
			return { name: textOf(call.name), args: call.arguments ?? call.parameters };
		});
	} catch {
		return [{ name: NAME.exec(text)?.[1] ?? "", args: text }]; // the model learns that nobody can read it
	}
}

/** What a model has said until now, as people read it, and the calls that it has written there. */
export function readSaid(
	said: string,
	tools: ReadonlyMap<string, unknown>,
): { text: string; calls: WrittenCall[] } {
	if (!MAY_HOLD_MORE.test(said)) return { text: said, calls: [] };
	const answer = answerIn(said);
	const pieces = answer.split(CALL_MARK);
	const calls = pieces.filter((piece, place) => place > 0 && CALL.test(piece));
	if (calls.length === 0) {
		const plain = answer.replace(FENCES, "");
		const record = NAME.exec(plain);
		return record && tools.has(record[1] ?? "")
			? { text: plain.slice(0, record.index).trim(), calls: callsIn(plain.slice(record.index)) }
			: { text: withoutFence(answer, (text) => SENTENCE.test(text)), calls: [] };
	}
	const words = pieces.filter((piece) => !calls.includes(piece));
	return { text: words.join("").trim(), calls: calls.flatMap(callsIn) };
}
