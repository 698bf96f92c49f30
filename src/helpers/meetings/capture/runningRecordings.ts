import { onPageGone } from "#helpers/windows/onPageGone.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { RunningRecording } from "#types/meetings.ts";
import type { Remover, ShellPage, ShellWindows } from "#types/shell.ts";

interface Begun {
	recording: RunningRecording;
	unwatch: Remover;
}

/** What is recorded at the moment, whichever window does it: at most one recording in each. */
export class RunningRecordings {
	private readonly begun = new Map<ShellPage, Begun>();
	private latestId = 0;
	/** Until some window tells of it. */
	interrupted: { noteId: number | null } | null = null;
	/** For the end of what is recorded. */
	private waiting: (() => void)[] = [];

	constructor(private readonly windows: Pick<ShellWindows, "broadcast">) {}

	list(): RunningRecording[] {
		return [...this.begun.values()].map(({ recording }) => recording);
	}

	/** The latest, whichever window records it. */
	findConversation(): RunningRecording | undefined {
		return this.list().findLast(({ isConversation }) => isConversation);
	}
	/** At once, when no conversation is recorded. */
	afterConversation(run: () => void): void {
		if (this.findConversation()) this.waiting.push(run);
		else run();
	}
	isRecording(page: ShellPage): boolean {
		return this.begun.has(page);
	}

	/** Does nothing for a page that is known to record. `onGone`: it won't tell of the end any more. */
	begin(page: ShellPage, about: Omit<RunningRecording, "id" | "startedAt">, onGone: () => void): void {
		if (this.begun.has(page)) return;
		const recording = { ...about, id: ++this.latestId, startedAt: Date.now() };
		const unwatch = onPageGone(page, () => {
			onGone();
			if (about.isConversation) this.interrupt(about.noteId);
		});
		this.begun.set(page, { recording, unwatch });
		this._tell();
	}
	/** Answers what has ended. */
	end(page: ShellPage): RunningRecording | undefined {
		const ended = this.begun.get(page);
		if (!ended) return;
		ended.unwatch();
		this.begun.delete(page);
		this._tell();
		if (!this.findConversation()) for (const run of this.waiting.splice(0)) run();
		return ended.recording;
	}
	/** Its window ends it, as if its own "Stop" had been pressed. */
	stop(id: number): void {
		for (const [page, { recording }] of this.begun) {
			if (recording.id === id) sendEvent(page, "stop-recording");
		}
	}

	/** By a crash, now or in the last run. Whoever speaks on has to know. */
	interrupt(noteId: number | null): void {
		this.interrupted = { noteId };
		this.windows.broadcast("recording-interrupted");
	}
	takeInterrupted(): { noteId: number | null } | null {
		const { interrupted } = this;
		this.interrupted = null;
		return interrupted;
	}

	private _tell(): void {
		this.windows.broadcast("running-recordings-changed", this.list());
	}
}
