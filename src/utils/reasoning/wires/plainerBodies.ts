import { isContextOverflowError } from "#utils/reasoning/contextBudget.ts";

/** What a question can do without, in the order in which it is left out when its server refuses something. */
const WISHES: readonly (readonly string[])[] = [
	["reasoning_effort"], // older servers of one's own know the template's switch alone
	["chat_template_kwargs", "reasoning", "thinking", "output_config", "thinkingConfig", "stream_options"],
	["temperature"],
];

const without = (body: object, names: readonly string[]): object =>
	Object.fromEntries(
		Object.entries(body)
			.filter(([name]) => !names.includes(name))
			.map(([name, value]) => [name, name === "generationConfig" ? without(value as object, names) : value]),
	);

/** The same question, each time with fewer wishes. */
function* plainerBodies(body: { generationConfig?: object }): Generator<object> {
	const asked: Record<string, unknown> = { ...body, ...body.generationConfig };
	let last: object = body;
	for (const names of WISHES) {
		if (names.every((name) => asked[name] === undefined)) continue;
		last = without(last, names);
		yield last;
	}
}

const REFUSED: readonly number[] = [400, 422];
/** What no other wish mends: the question itself is too long, or the model takes no tools. */
const isAboutQuestion = (refusal: string) =>
	isContextOverflowError(refusal) || /\btools?\b(?!.*reasoning)/i.test(refusal);

/** Services change what they take, and people run old servers: whoever refuses a question gets it again with fewer wishes. */
export async function askPlainer<Reply extends { status: number }>(
	body: object,
	ask: (body: object) => Promise<Reply>,
	readRefusal: (reply: Reply) => string | Promise<string>,
): Promise<Reply> {
	let reply = await ask(body);
	for (const plainer of plainerBodies(body)) {
		if (!REFUSED.includes(reply.status) || isAboutQuestion(await readRefusal(reply))) break;
		reply = await ask(plainer);
	}
	return reply;
}
