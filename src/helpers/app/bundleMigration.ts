import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const REMINDER_PAUSE_MS = 86_400_000;

/**
 * macOS grants permissions to a bundle, not to its data: someone who comes from an earlier bundle finds the notes
 * but has to allow the microphone again. This says whether to tell them, and remembers their answer.
 */
export class BundleMigration {
	constructor(
		private readonly dataPath: string,
		private readonly platform: string = process.platform,
		private readonly now: () => number = Date.now,
	) {}

	isReturningFromOldBundle(): boolean {
		if (this.platform !== "darwin" || this._has(".bundle-migrated") || this._isReminderPaused()) return false;
		return (this._has("transcriptions.db") || this._has("transcriptions-dev.db")) && this._has(".env");
	}
	markBundleMigrated(): void {
		this._mark(".bundle-migrated");
	}
	markBundleMigrationDismissed(): void {
		this._mark(".bundle-migrated-dismissed");
	}

	private _isReminderPaused(): boolean {
		try {
			const dismissedAt = Date.parse(readFileSync(this._pathOf(".bundle-migrated-dismissed"), "utf8").trim());
			return this.now() - dismissedAt < REMINDER_PAUSE_MS; // never for a text that is no date
		} catch {
			return false;
		}
	}
	private _mark(name: string): void {
		try {
			writeFileSync(this._pathOf(name), new Date(this.now()).toISOString());
		} catch {
			// The question comes back at the next start.
		}
	}
	private _has(name: string): boolean {
		return existsSync(this._pathOf(name));
	}
	private _pathOf(name: string): string {
		return join(this.dataPath, name);
	}
}
