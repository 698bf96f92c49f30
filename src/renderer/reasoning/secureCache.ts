/**
 * Values sit in a map with a deadline reckoned when they are set; a read past that deadline
 * removes the entry and gives undefined.
 */
const HOUR_MS = 3_600_000;

/** Keeps secrets for a while, in memory only. */
export class SecureCache<T> {
	private readonly entries = new Map<string, { value: T; expiresAt: number }>();
	constructor(private readonly ttl = HOUR_MS) {}

	set(key: string, value: T): void {
		// Setting a key again starts its time anew.
		this.entries.set(key, { value, expiresAt: Date.now() + this.ttl });
	}
	get(key: string): T | undefined {
		const entry = this.entries.get(key);
		if (entry && entry.expiresAt < Date.now()) this.entries.delete(key);
		return this.entries.get(key)?.value;
	}
	delete(key: string): void {
		this.entries.delete(key);
	}
}
