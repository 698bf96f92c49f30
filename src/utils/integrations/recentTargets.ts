import type { RecentTarget } from "#types/integrations.ts";

const MAX_RECENT_TARGETS = 5;

/** As they are stored. A damaged list counts as an empty one: what was sent stays sent. */
export function readRecentTargets(stored: string | null | undefined): RecentTarget[] {
	try {
		const list: unknown = JSON.parse(stored || "[]");
		return Array.isArray(list) ? list.filter((entry: Partial<RecentTarget> | null) => entry?.id) : [];
	} catch {
		return [];
	}
}

const withoutTarget = (stored: string | null | undefined, id: string): RecentTarget[] =>
	readRecentTargets(stored).filter((entry) => entry.id !== id);
/** The newest comes first. */
export const rememberTarget = (stored: string | null | undefined, { id, name }: RecentTarget): string =>
	JSON.stringify([{ id, name: name || id }, ...withoutTarget(stored, id)].slice(0, MAX_RECENT_TARGETS));
/** It is no longer there. */
export const forgetTarget = (stored: string | null | undefined, id: string): string =>
	JSON.stringify(withoutTarget(stored, id));
