import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

const REMEMBERED_MS = 30_000;

/** Which programs are on the search path. Remembered for a while, so that pastes in a row look nothing up. */
export class Commands {
	private readonly known = new Map<string, { exists: boolean; expiresAt: number }>();

	constructor(
		private readonly env: NodeJS.ProcessEnv,
		private readonly now: () => number = Date.now,
	) {}

	commandExists(name: string): boolean {
		const known = this.known.get(name);
		if (known && this.now() < known.expiresAt) return known.exists;
		const exists = (this.env.PATH ?? "").split(delimiter).some((folder) => canRun(join(folder, name)));
		this.known.set(name, { exists, expiresAt: this.now() + REMEMBERED_MS });
		return exists;
	}
}

export function hasAccess(path: string, mode: number): boolean {
	try {
		accessSync(path, mode);
		return true;
	} catch {
		return false;
	}
}
const canRun = (path: string) => hasAccess(path, constants.X_OK);
