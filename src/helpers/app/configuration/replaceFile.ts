import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from "node:fs";

/**
 * Writes a small file whole or not at all, readable by its owner only unless a `mode` says otherwise.
 * Synchronous on purpose: two writes can't overlap, so an older text never replaces a newer one.
 */
export function replaceFile(path: string, content: string | Uint8Array, { mode = 0o600 } = {}): void {
	const part = `${path}.tmp`;
	rmSync(part, { force: true }); // left behind by a crash, perhaps with other rights
	try {
		const descriptor = openSync(part, "wx", mode);
		try {
			writeFileSync(descriptor, content);
			fsyncSync(descriptor);
		} finally {
			closeSync(descriptor);
		}
		renameSync(part, path);
	} catch (error) {
		rmSync(part, { force: true });
		throw error;
	}
}
