import type { Remover, ShellInput } from "#types/shell.ts";

/** The hotkey was pressed a moment before a dictation asks for its target, also on a busy computer. */
const OWN_PRESS_MS = 1000;
/** Later, the user has hardly left the cursor where the last text ended. */
const SAME_PLACE_MS = 120_000;

/** Whether the cursor still stands where a text ended: nobody has typed or clicked since, but to dictate again. */
export class CaretWatch {
	private presses: { at: number; isOurs: boolean }[] = [];
	private stop: Remover | undefined;
	private limit: NodeJS.Timeout | undefined;

	constructor(private readonly input: () => Pick<ShellInput, "followPresses">) {}

	/** A text has just ended there. */
	begin(): void {
		this.end();
		this.stop = this.input().followPresses?.(() => {
			this.presses.push({ at: performance.now(), isOurs: false });
		});
		this.limit = setTimeout(() => this.end(), SAME_PLACE_MS).unref();
	}
	/** A dictation begins or ends: its key is the last one that was pressed. */
	excuseLastPress(): void {
		const last = this.presses.at(-1);
		if (last && performance.now() - last.at < OWN_PRESS_MS) last.isOurs = true;
	}
	/** Where the system doesn't tell of presses, nobody knows. */
	isUnmoved(): boolean {
		return this.stop !== undefined && this.presses.every(({ isOurs }) => isOurs);
	}
	end(): void {
		clearTimeout(this.limit);
		this.stop?.();
		this.stop = undefined;
		this.presses = [];
	}
}
