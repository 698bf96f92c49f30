/*
 * Keeps note files inside the folders meant for them. One check holds joined parts below a base,
 * the other accepts a chosen folder in the home folder or below an approved path; both return the
 * resolved path.
 */
import { homedir } from "node:os";
import { isAbsolute, resolve, sep } from "node:path";
import { i18nMain } from "#helpers/app/i18nMain.ts";

/**
 * The separator matters: "/data/notes2" starts with "/data/notes" but isn't below it.
 */
const isBelow = (path: string, root: string) => path === root || path.startsWith(root + sep);

export function assertPathUnderBase(base: string | null, ...parts: string[]): string {
	if (!base) throw new Error("Note files base path is not set");
	const path = resolve(base, ...parts);
	if (!isBelow(path, resolve(base))) throw new Error("Path escapes note-files base directory");
	return path;
}

/** A folder that the user chose for the note files. The one that is in use may lie outside their home. */
export function assertValidNoteFilesPath(
	candidate: unknown,
	{ homeDir = homedir(), approvedPath }: { homeDir?: string; approvedPath?: string | null } = {},
): string {
	if (typeof candidate !== "string" || !candidate.trim()) throw new Error("Note files path is required");
	if (candidate.includes("\0")) throw new Error("Invalid note files path");
	if (!isAbsolute(candidate)) throw new Error("Note files path must be absolute");
	// Has to come before resolve, which would fold the ".." away. Splitting at both slashes finds
	// it in either style.
	if (candidate.split(/[/\\]/).includes("..")) throw new Error("Note files path must not contain '..'");
	const path = resolve(candidate);
	const roots = [homeDir, ...(approvedPath ? [approvedPath] : [])].map((root) => resolve(root));
	if (!roots.some((root) => isBelow(path, root))) {
		throw new Error(i18nMain.t("settings.noteFiles.outsideHome"));
	}
	return path;
}
