import type { SpeechService } from "#helpers/speech/streaming/speechService.ts";
import type { ConnectOptions, SpeechSocket } from "#helpers/speech/streaming/speechSocket.ts";
import { WarmSlot } from "#helpers/speech/streaming/warmSlot.ts";

const LIMIT_MS = 15_000;

export interface Line {
	service: SpeechService;
	options: ConnectOptions;
	/** With whose keys and account it is opened. */
	access: string;
}

/** A line to a service that was opened before a meeting begins. Only an equal meeting gets it. */
export class PreparedLine {
	private held: (Pick<Line, "service" | "access"> & { slot: WarmSlot }) | null = null;

	/** Answers whether there was one. It goes on opening when this has given up. */
	async open({ service, options, access }: Line): Promise<boolean> {
		if (!this._fits({ service, access })) this.close();
		this.held ??= { service, access, slot: new WarmSlot(service) };
		let timer: NodeJS.Timeout | undefined;
		const tooLate = new Promise<never>((_, reject) => {
			timer = setTimeout(() => reject(new Error("Prepare timed out")), LIMIT_MS);
		});
		return Promise.race([this.held.slot.fill(options), tooLate]).finally(() => clearTimeout(timer));
	}
	take({ service, options, access }: Line): SpeechSocket | null {
		if (!this._fits({ service, access })) this.close();
		return this.held?.slot.take(options) ?? null;
	}
	close(): void {
		this.held?.slot.empty();
		this.held = null;
	}
	private _fits({ service, access }: Pick<Line, "service" | "access">): boolean {
		return this.held?.service === service && this.held.access === access;
	}
}
