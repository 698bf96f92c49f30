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
		if (this.platform !== "darwin" || this.has(".bundle-migrated") || this.isReminderPaused()) return false;
		return (this.has("transcriptions.db") || this.has("transcriptions-dev.db")) && this.has(".env");
	}
	markBundleMigrated(): void {
		this.mark(".bundle-migrated");
	}
	markBundleMigrationDismissed(): void {
		this.mark(".bundle-migrated-dismissed");
	}

	private isReminderPaused(): boolean {
		try {
			const dismissedAt = Date.parse(readFileSync(this.pathOf(".bundle-migrated-dismissed"), "utf8").trim());
			return this.now() - dismissedAt < REMINDER_PAUSE_MS; // never for a text that is no date
		} catch {
			return false;
		}
	}
	private mark(name: string): void {
		try {
			writeFileSync(this.pathOf(name), new Date(this.now()).toISOString());
		} catch {
			// The question comes back at the next start.
		}
	}
	private has(name: string): boolean {
		return existsSync(this.pathOf(name));
	}
	private pathOf(name: string): string {
		return join(this.dataPath, name);
	}
}
