import { answerAs } from "./services/speechRules.ts";
import { type SentForm, type SpeechAnswer, startSpeechServer } from "./speechServer.ts";

/** Who was sent what, and with whose key. */
interface Received {
	who: string;
	what: "sound" | "words";
	key: string;
}

/** Servers on addresses of their own. All of them hear, as far as real ones do, and read, and write down whatever they get. */
export async function startListeners<Name extends string>(names: readonly Name[]) {
	const received: Received[] = [];
	const listeners = {
		received,
		/** What each of them hears in any sound. */
		heard: "yes please",
		/** They refuse everything, and quote what they were sent. */
		areRefusing: false,
		/** Whoever is asked answers after this. */
		pause: Promise.resolve(),
		urls: {} as Record<Name, string>,
		/** The same thing counts once. */
		take: () => {
			const lines = new Set(received.splice(0).map((one) => JSON.stringify(one)));
			return [...lines].map((line) => JSON.parse(line) as Received);
		},
		end: () => {
			for (const { end } of servers) end();
		},
	};
	const answer = async (who: Name, sent: SentForm): Promise<SpeechAnswer> => {
		const { path, headers, body } = sent;
		const what = path.endsWith("/audio/transcriptions") ? "sound" : "words";
		const key = headers.authorization?.toString().replace("Bearer ", "") ?? "no key";
		received.push({ who, what, key });
		await listeners.pause;
		if (listeners.areRefusing)
			return { status: 400, body: { error: { message: `No, ${key}: ${body.toString("latin1")}` } } };
		if (what === "sound")
			return answerAs(who === "Groq" ? "groq" : "ollama", () => ({ body: { text: listeners.heard } }))(sent);
		if (!path.endsWith("/chat/completions")) return { status: 404 };
		const message = { role: "assistant", content: "Yes, please." };
		const { stream } = JSON.parse(body.toString()) as { stream?: boolean };
		if (!stream) return { body: { choices: [{ index: 0, message, finish_reason: "stop" }] } };
		const chunk = { id: "1", choices: [{ index: 0, delta: message, finish_reason: "stop" }] };
		return { type: "text/event-stream", body: `data: ${JSON.stringify(chunk)}\n\ndata: [DONE]\n\n` };
	};
	const servers = await Promise.all(
		names.map((name, index) => startSpeechServer((sent) => answer(name, sent), `127.0.0.${index + 2}`)),
	);
	for (const [index, name] of names.entries()) listeners.urls[name] = servers[index]!.url;
	return listeners;
}
