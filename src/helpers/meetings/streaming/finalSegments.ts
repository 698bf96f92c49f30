import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { MeetingSegmentEvent } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";
import type { Log } from "#utils/lib/log.ts";
import {
	findRacingMicLines,
	type HeardLine,
	isDuplicateMicLine,
	isEchoForSure,
	isRiskyMicLine,
	isSaidBySystem,
} from "#utils/meetings/duplicateMicLines.ts";
import type { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";

interface FinalNeeds {
	detector: Pick<MeetingEchoLeakDetector, "isMicProbablyRenderBleed" | "shouldSuppressMicSegment">;
	startedAt: number;
	/** How long a line waits that may be an echo: so long the others' words may take. */
	holdbackMs: number;
	tell(event: MeetingSegmentEvent): void;
	log?: Pick<Log, "debug">;
}

/**
 * The last place before a line of a running recording is told. With loudspeakers the microphone says again what the others
 * have said: such lines are left out, held back until that is clear, or taken back.
 */
export class FinalSegments {
	/** Those that were told, and not taken back. */
	lines: readonly HeardLine[] = [];
	/** In the order in which they will be released. */
	private held: { line: HeardLine; releaseAt: number }[] = [];
	private timer: NodeJS.Timeout | undefined;
	private readonly log: Pick<Log, "debug">;

	constructor(private readonly needs: FinalNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	/** What is being said; it replaces what came before. */
	partial(source: CaptureSource, text: string): void {
		const isEcho = source === "mic" && this.needs.detector.isMicProbablyRenderBleed();
		this.needs.tell({ type: "partial", source, text: isEcho ? "" : text });
	}

	add(line: HeardLine): void {
		if (line.source === "system") {
			const isOwn = ({ line: mine }: { line: HeardLine }) => !isSaidBySystem(mine, this.lines, line);
			this.held = this.held.filter(isOwn);
			for (const echo of findRacingMicLines(this.lines, line).reverse()) this.retract(echo);
			return this._send(line);
		}
		const suppression = this.needs.detector.shouldSuppressMicSegment(line.timestamp, line.endedAt);
		line.suppression = suppression;
		const isEcho = suppression.suppress || isDuplicateMicLine(line, this.lines);
		if (!isEcho && !isRiskyMicLine(line, Date.now() - this.needs.startedAt)) return this._send(line);
		const { reason } = suppression;
		const what = isEcho ? "Leaving out" : "Holding back";
		this.log.debug(`${what} a line that the loudspeakers may have said`, { reason }, "meeting");
		this.needs.tell({ type: "partial", source: "mic", text: "" });
		if (isEcho) return;
		this.held.push({ line, releaseAt: Date.now() + this.needs.holdbackMs });
		this._schedule();
	}

	/** It was heard wrongly, or by the wrong side. */
	retract(line: HeardLine): void {
		this.held = this.held.filter((held) => held.line !== line);
		if (!this.lines.includes(line)) return;
		this.lines = this.lines.filter((sent) => sent !== line);
		const { text, source, timestamp } = line;
		this.needs.tell({ type: "retract", text, source, timestamp });
	}

	/** `force`: nobody will say more. */
	flush({ force = false } = {}): void {
		const isDue = ({ releaseAt }: { releaseAt: number }) => force || releaseAt <= Date.now();
		const due = this.held.filter(isDue);
		this.held = this.held.filter((held) => !isDue(held));
		this._schedule();
		for (const { line } of due) {
			if (!isEchoForSure(line) && !isDuplicateMicLine(line, this.lines)) this._send(line);
		}
	}
	/** Nothing more is told. */
	end(): void {
		this.held = [];
		clearTimeout(this.timer);
	}

	private _schedule(): void {
		clearTimeout(this.timer);
		const [next] = this.held;
		if (next) this.timer = setTimeout(() => this.flush(), Math.max(0, next.releaseAt - Date.now()));
	}
	private _send(line: HeardLine): void {
		this.lines = [...this.lines, line];
		const { text, source, timestamp } = line;
		this.needs.tell({ type: "final", text, source, timestamp });
	}
}
