import type { Shell } from "#types/shell.ts";
import type { DeepLinks } from "./deepLinks.ts";
import type { Managers } from "./managers.ts";

export type Factories = { [K in keyof Managers]: (made: Managers, start: Start) => Managers[K] };

/** What is there before the managers: the desktop, and places for them. */
export interface Beginning {
	shell: Shell;
	links: DeepLinks;
	/** The scheme of our own addresses, and whether the system hands them to us. */
	protocol: string;
	isProtocolRegistered: Promise<boolean>;
	/** Complete once the application has started. Events can come earlier, so that they look into `slots`. */
	made: Managers;
	slots: Partial<Managers>;
}
export interface Start extends Beginning {
	factories: Factories;
}

/** Each factory finds what was made before it. */
export function make(start: Start, ...names: (keyof Managers)[]): void {
	for (const name of names) Object.assign(start.made, { [name]: start.factories[name](start.made, start) });
}
