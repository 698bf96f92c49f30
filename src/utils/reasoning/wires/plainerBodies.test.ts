import { expect, test } from "vitest";
import { askPlainer } from "./plainerBodies.ts";

const messages = ["Hi"];
const own = { messages, reasoning_effort: "none", chat_template_kwargs: {}, temperature: 0.3 };
test.each<[string, object, (body: object) => boolean, string, object[]]>([
	[
		"an older server of one's own",
		own,
		(body) => "reasoning_effort" in body,
		"Unknown field",
		[own, { messages, chat_template_kwargs: {}, temperature: 0.3 }],
	],
	[
		"a service that takes nothing else any more",
		{ generationConfig: { maxOutputTokens: 9, thinkingConfig: {}, temperature: 0.3 } },
		({ generationConfig }: { generationConfig?: object }) => Object.keys(generationConfig ?? {}).length > 1,
		"Unknown field",
		[
			{ generationConfig: { maxOutputTokens: 9, thinkingConfig: {}, temperature: 0.3 } },
			{ generationConfig: { maxOutputTokens: 9, temperature: 0.3 } },
			{ generationConfig: { maxOutputTokens: 9 } },
		],
	],
	["a question that is too long", own, () => true, "prompt is too long", [own]],
	["a model without tools", own, () => true, "m does not support tools", [own]],
])("%s is asked with fewer wishes as long as that helps", async (_case, body, refuses, refusal, asked) => {
	const sent: object[] = [];
	const ask = async (one: object) => ({ status: sent.push(one) && refuses(one) ? 400 : 200 });
	await askPlainer(body, ask, () => refusal);
	expect(sent).toEqual(asked);
});
