import type { Running } from "#helpers/app/running.ts";
import type { Shell } from "#types/shell.ts";
import type { DeepLinks } from "./deepLinks.ts";

/** What is there before the first manager. */
export interface Surroundings {
	shell: Shell;
	links: DeepLinks;
	/** The scheme of our own addresses, and whether the system hands them to us. */
	protocol: string;
	isProtocolRegistered: Promise<boolean>;
	running: Running;
}

export type Make = (made: never, around: Surroundings) => unknown;
type Step = readonly [name: string | null, run: Make];

/** Objects made one after the other. Each finds what stands above it; anything else doesn't compile. */
export class Recipe<Made extends object = object> {
	constructor(readonly steps: readonly Step[] = []) {}

	add<Name extends string, Part>(
		name: Name,
		make: (made: Made, around: Surroundings) => Part,
	): Recipe<Made & Record<Name, Part>> {
		return new Recipe([...this.steps, [name, make]]);
	}
	/** Joins what was made so far. */
	join(act: (made: Made, around: Surroundings) => void): Recipe<Made> {
		return new Recipe([...this.steps, [null, act]]);
	}

	/** Called again after a failure, it goes on with what isn't there yet. */
	make(made: Made, around: Surroundings): void {
		for (const [name, run] of this.steps) {
			if (name && name in made) continue;
			const part = run(made as never, around);
			if (name) Object.assign(made, { [name]: part });
		}
	}
}
/** All that a recipe makes, by name. */
export type MadeBy<R> = R extends Recipe<infer Made> ? { [Name in keyof Made]: Made[Name] } : never;
