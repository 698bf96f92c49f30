import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text as textOf } from "node:stream/consumers";
import { languageRefusal } from "./services/languageRules.ts";

/** What a language model was asked, in whatever form its server speaks. */
export interface AskedModel {
	/** The service that the question was meant for; "" for a server of one's own. */
	host: string;
	path: string;
	headers: Record<string, string | string[] | undefined>;
	body: Record<string, unknown>;
	system: string;
	text: string;
}
/** The model's words, or a refusal. */
export type ModelSays = string | { status: number; body: unknown };

// biome-ignore format: a table
type Body = { messages?: { role: string; content: string }[]; input?: { content: string }[]; system?: string; contents?: { parts: { text: string }[] }[]; text?: string; systemPrompt?: string };
interface Wire {
	ending: string;
	read(body: Body): string[];
	answer(text: string): object;
}
const WIRES: Wire[] = [
	{
		ending: "/chat/completions",
		read: ({ messages = [] }) => messages.map(({ content }) => content),
		answer: (content) => ({
			choices: [{ index: 0, message: { role: "assistant", content }, finish_reason: "stop" }],
		}),
	},
	{
		ending: "/responses",
		read: ({ input = [] }) => input.map(({ content }) => content),
		answer: (text) => ({ output: [{ type: "message", content: [{ type: "output_text", text }] }] }),
	},
	{
		ending: ":generateContent",
		read: ({ contents = [] }) => ["", contents[0]?.parts[0]?.text ?? ""],
		answer: (text) => ({ candidates: [{ content: { parts: [{ text }] } }] }),
	},
	{
		ending: "/messages",
		read: ({ system = "", messages = [] }) => [system, messages[0]?.content ?? ""],
		answer: (text) => ({ content: [{ type: "text", text }] }),
	},
	{
		ending: "/api/reason",
		read: ({ systemPrompt = "", text = "" }) => [systemPrompt, text],
		answer: (text) => ({ success: true, text }),
	},
];

/** Language models of every kind on this machine, which refuse what the real ones refuse. They keep what they are asked, and answer as a test says. */
export async function startModels(answer: (asked: AskedModel) => ModelSays | Promise<ModelSays>) {
	const asked: AskedModel[] = [];
	const server = createServer((request, reply) => {
		void textOf(request).then(async (sent) => {
			const [, host = "", path = ""] = /^\/?(?:for\/([^/]+))?(\/[^?]*)/.exec(request.url ?? "") ?? [];
			const wire = WIRES.find(({ ending }) => path.endsWith(ending));
			if (!wire) return reply.writeHead(404).end("{}");
			const body = JSON.parse(sent) as Body;
			const [system = "", text = ""] = wire.read(body);
			const question = { host, path, headers: request.headers, body: { ...body }, system, text };
			asked.push(question);
			const refusal = languageRefusal(host + path, question.body);
			const said = refusal
				? { status: refusal.status, body: { error: { message: refusal.message } } }
				: await answer(question);
			const [status, answered] =
				typeof said === "string" ? [200, wire.answer(said)] : [said.status, said.body];
			reply.writeHead(status, { "content-type": "application/json" });
			return reply.end(typeof answered === "string" ? answered : JSON.stringify(answered));
		});
	}).listen(0, "127.0.0.1");
	await once(server, "listening");
	const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	return {
		url,
		asked,
		/** Where to send what is meant for another address. */
		redirect: (address: string) => address.replace(/^https:\/\//, `${url}/for/`),
		end: () => {
			server.closeAllConnections();
			server.close();
		},
	};
}
