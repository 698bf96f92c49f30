import { expect, test } from "vitest";
import { writeBrew } from "./writeBrew.ts";

const order = {
	actionPrompt: "Sum it up",
	isMeetingNote: false,
	rawContent: "Plain words",
	contextTokens: 4096,
	sleep: async () => {},
};
const lines = (count: number) => Array.from({ length: count }, () => "x".repeat(96)).join("\n");

test.each([
	["says so", "prompt is too long", 4], // too long, two parts, both joined
	["names its window", "This model's maximum context length is 2000 tokens", 5],
])(
	"a model that finds a note too long and %s gets it in smaller parts, once",
	async (_case, refusal, calls) => {
		const lengths: number[] = [];
		const callModel = async (text: string) => {
			lengths.push(text.length);
			if (text.length > 4000) throw new Error(refusal);
			return "short";
		};
		const written = await writeBrew("m", { ...order, rawContent: lines(50), callModel });
		expect(written).toMatchObject({ ok: true, text: "short" });
		expect(lengths).toHaveLength(calls);
		const always = () => Promise.reject(new Error(refusal));
		await expect(writeBrew("m", { ...order, callModel: always })).rejects.toThrow(refusal);
	},
);

test("an hour's talk is summarised in the small window that a server turns out to have", async () => {
	let calls = 0;
	const callModel = async () => {
		if (calls++ === 0) throw new Error("exceeds the available context size (4102 tokens)");
		return "short";
	};
	const hour = { contextTokens: 32_768, rawContent: lines(450) };
	expect(await writeBrew("m", { ...order, ...hour, callModel })).toMatchObject({ ok: true, text: "short" });
	expect(calls).toBeGreaterThan(9);
});

test("pictures that stand in a note as letters leave the room to its words", async () => {
	const asked: string[] = [];
	const callModel = async (text: string) => `${asked.push(text)} part`;
	const rawContent = `Before ![plan](data:image/png;base64,${"A+/9".repeat(50_000)}==) after`;
	await writeBrew("m", { ...order, rawContent, callModel });
	expect(asked).toEqual([expect.stringContaining("Before ![plan](data:image/png;base64,…) after")]);
});

test.each([
	["a long note", { rawContent: lines(800) }, "brew_too_large", { required: 13, max: 8 }],
	["a small model", { contextTokens: 1024 }, "brew_context_too_small", { model: "m" }],
	[
		"a long prompt",
		{ contextTokens: 2048, actionPrompt: "p".repeat(2000) },
		"brew_prompt_crowds_out_note",
		{ model: "m", promptTokens: 625 },
	],
])("%s is refused with its reason", async (_case, change, errorCode, errorParams) => {
	const callModel = () => Promise.reject(new Error("asked"));
	const written = await writeBrew("m", { ...order, rawContent: lines(20), ...change, callModel });
	expect(written).toMatchObject({ ok: false, errorCode, errorParams });
});
