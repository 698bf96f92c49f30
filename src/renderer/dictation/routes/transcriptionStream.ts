import { readErrorText } from "#utils/reasoning/providerWire.ts";

/** Reads an answer that arrives while the service still writes it. Who doesn't say that it has ended was cut off. */
export async function readTranscriptionStream({
	body,
}: Pick<Response, "body">): Promise<{ text: string; incomplete?: true }> {
	if (!body) throw new Error("Streaming response body not available");
	let collected = "";
	let final: string | undefined;
	let refusal = "";
	const readLine = (line: string) => {
		const data = /^data:(.*)/.exec(line.trim())?.[1]?.trim();
		if (data === undefined) return;
		if (data === "[DONE]") {
			if (!refusal) final ??= collected;
			return;
		}
		const { type, delta, text, ...others } = parse(data);
		refusal ||= readErrorText(others);
		if (type === "transcript.text.delta" && typeof delta === "string") collected += delta;
		if (type === "transcript.text.segment" && typeof text === "string") collected += text;
		if (type === "transcript.text.done" && typeof text === "string") final = text;
	};

	const decoder = new TextDecoder(); // keeps half a letter until its other half comes
	const reader = body.getReader();
	let rest = "";
	for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
		const lines = (rest + decoder.decode(piece.value, { stream: true })).split("\n");
		rest = lines.pop() ?? "";
		lines.forEach(readLine);
	}
	readLine(rest + decoder.decode());
	if (final !== undefined) return { text: final };
	if (collected) return { text: collected, incomplete: true };
	throw new Error(refusal || "The response stream ended early"); // it isn't silence
}

function parse(data: string): Record<string, unknown> {
	try {
		const event: unknown = JSON.parse(data);
		return event instanceof Object ? (event as Record<string, unknown>) : {};
	} catch {
		return {};
	}
}
