/*
 * Calls listeners synchronously, with arguments typed by event name. The types end at the
 * registry, which holds plain functions; `on` and `emit` agree on the tuple. Nothing awaits a
 * promise, so an async listener's rejection doesn't reach `onFault`.
 */
import type { CancellableEvent, Remover } from "#types/shell.ts";
import { Listeners } from "#utils/lib/listeners.ts";

export class Emitter<Events extends { [E in keyof Events]: unknown[] }> {
	private readonly listeners = new Listeners<keyof Events, (...args: unknown[]) => void>();

	/** A listener that throws is reported and doesn't keep the others from being called. */
	constructor(private readonly onFault: (error: unknown) => void) {}

	on<E extends keyof Events>(event: E, listener: (...args: Events[E]) => void): Remover {
		return this.listeners.add(event, listener as unknown as (...args: unknown[]) => void);
	}

	once<E extends keyof Events>(event: E, listener: (...args: Events[E]) => void): Remover {
		const remove = this.on(event, (...args) => {
			// Goes first, so a listener that throws is still removed.
			remove();
			listener(...args);
		});
		return remove;
	}

	emit<E extends keyof Events>(event: E, ...args: Events[E]): void {
		for (const call of this.listeners.of(event)) {
			try {
				call(...args);
			} catch (error) {
				this.onFault(error);
			}
		}
	}

	has(event: keyof Events): boolean {
		return this.listeners.of(event).length > 0;
	}

	clear(event: keyof Events): void {
		this.listeners.clear(event);
	}
}

export function cancellable(): CancellableEvent & { readonly isPrevented: boolean } {
	let isPrevented = false;
	return {
		// Has to be a getter: a plain property would stay at the false of the start, whatever a
		// listener did.
		get isPrevented() {
			return isPrevented;
		},
		preventDefault() {
			isPrevented = true;
		},
	};
}
