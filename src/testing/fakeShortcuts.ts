import type { ShellShortcuts } from "#types/shell.ts";
import { normalizeHotkey } from "#utils/hotkeys/hotkeyValidator.ts";

/** For tests: a desktop that tells one key by all its names, as a real one does. */
export class FakeShortcuts implements ShellShortcuts {
	private readonly held = new Map<string, { accelerator: string; onPress: () => void }>();

	/** `foreign`: keys that other programs hold. */
	constructor(private readonly foreign: readonly string[] = []) {}

	async register(accelerator: string, onPress: () => void): Promise<boolean> {
		const key = normalizeHotkey(accelerator, "linux");
		if (key.endsWith("Super")) throw new Error(`${accelerator} names no key`);
		if (this.foreign.includes(key) || this.held.has(key)) return false;
		this.held.set(key, { accelerator, onPress });
		return true;
	}
	async unregister(accelerator: string): Promise<void> {
		this.held.delete(normalizeHotkey(accelerator, "linux"));
	}
	async unregisterAll(): Promise<void> {
		this.held.clear();
	}
	isRegistered(accelerator: string): boolean {
		return this.held.has(normalizeHotkey(accelerator, "linux"));
	}
	/** What the person at the keyboard does. */
	press(accelerator: string): void {
		this.held.get(accelerator)?.onPress();
	}
	all(): string[] {
		return [...this.held.keys()];
	}
}
