import { rmSync } from "node:fs";
import { join } from "node:path";
import { inBackground } from "#utils/lib/inBackground.ts";
import { debugLogger } from "./debugLogger.ts";
import { SidecarRegistry } from "./processes/sidecars.ts";

export const removeFolder = (...path: string[]) => rmSync(join(...path), { recursive: true, force: true });

type Act<T> = (part: T) => unknown;

interface Ends<T> {
	/** Once the application quits; nobody waits for it. */
	stop?: Act<T>;
	/** The same for a child server, which quitting waits for. */
	stopServer?: readonly [name: string, stop: Act<T>];
	/** What a full reset does to it: one named step after the other. */
	wipe?: Record<string, Act<T>>;
}

/** Whoever makes a part of the application says here, in the same line, how it ends and how it forgets its user. */
export class Running {
	readonly servers = new SidecarRegistry();
	private readonly stops: (() => unknown)[] = [];
	private readonly wipes: [label: string, run: () => unknown][][] = [];

	own<T>(part: T, { stop, stopServer, wipe = {} }: Ends<T>): T {
		if (stop) this.stops.push(() => stop(part));
		if (stopServer) this.servers.register(stopServer[0], () => stopServer[1](part));
		this.wipes.push(Object.entries(wipe).map(([label, run]) => [label, () => run(part)]));
		return part;
	}

	/** Last made first, since parts use those that were there before them. No failure keeps the rest running. */
	stopAll(): void {
		for (const stop of this.stops.splice(0).reverse())
			inBackground(debugLogger, "Stopping a part of the application", stop);
	}

	/** In the same order, so that the store is still open for whoever keeps something in it. */
	wipeSteps(): [label: string, run: () => unknown][] {
		return this.wipes.toReversed().flat();
	}
}
