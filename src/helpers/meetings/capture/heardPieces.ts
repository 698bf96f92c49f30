import { appendFileSync, readFileSync, writeFileSync } from "node:fs";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ChunkAnswer } from "#helpers/speech/transcribeBatchChunk.ts";
import { attempt } from "#utils/lib/attempt.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import type { TrackPart } from "./sessionChunks.ts";

const placeOf = ({ source, start, end }: TrackPart) => `${source} ${start} ${end}`;

/**
 * What was recognised of a long recording, piece by piece, beside its sound: whoever closes the application in the middle of
 * hours goes on from there.
 */
export class HeardPieces {
	private readonly known = new Map<string, unknown>();

	constructor(
		private readonly path: string,
		job: number,
		{ hearer, language = "" }: SpeechChoice,
	) {
		// Another try, and another engine, hear everything anew.
		const title = JSON.stringify([job, hearer.route, hearer.provider, hearer.model, language]);
		const [first, ...lines] = readLines(path);
		if (first !== title) this._write(() => writeFileSync(path, title, { mode: 0o600 }));
		else
			for (const line of lines) {
				const entry = parse(line);
				if (entry) this.known.set(...entry);
			}
	}

	find(part: TrackPart): ChunkAnswer | undefined {
		return this.known.get(placeOf(part)) as ChunkAnswer | undefined;
	}
	keep(part: TrackPart, answer: ChunkAnswer): void {
		this._add(placeOf(part), answer);
	}

	/** Whether the microphone's side has a copy without the others' voices. Undefined: nobody has tried yet. */
	get hadEcho(): boolean | undefined {
		return this.known.get("echo") as boolean | undefined;
	}
	set hadEcho(hadEcho: boolean) {
		this._add("echo", hadEcho);
	}

	/** A crash may have left half a line. */
	private _add(name: string, value: unknown): void {
		this.known.set(name, value);
		this._write(() => appendFileSync(this.path, `\n${JSON.stringify([name, value])}`));
	}
	/** On a full disk the next start hears more. */
	private _write(run: () => void): void {
		attempt(debugLogger, { failure: "Failed to keep what was heard", scope: "batch-recording" }, run);
	}
}

function readLines(path: string): string[] {
	try {
		return readFileSync(path, "utf8").split("\n");
	} catch {
		return []; // the first try
	}
}
function parse(line: string): [string, unknown] | null {
	try {
		return JSON.parse(line) as [string, unknown];
	} catch {
		return null;
	}
}
