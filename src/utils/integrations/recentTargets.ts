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

/** The newest comes first. */
export function rememberTarget(stored: string | null | undefined, { id, name }: RecentTarget): string {
	const others = readRecentTargets(stored).filter((entry) => entry.id !== id);
	return JSON.stringify([{ id, name: name || id }, ...others].slice(0, MAX_RECENT_TARGETS));
}
