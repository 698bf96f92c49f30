type EditorSyncPlan = { kind: "noop" } | { kind: "append"; markdown: string } | { kind: "replace" };

/** What a text from outside does to the one in the editor. Blanks at the end are no difference. */
export function planEditorSync(
	previous: string | null | undefined,
	next: string | null | undefined,
): EditorSyncPlan {
	const markdown = next ?? "";
	const base = (previous ?? "").trimEnd();
	if (base === markdown.trimEnd()) return { kind: "noop" };
	if (base === "") return { kind: "append", markdown };
	if (!markdown.startsWith(base)) return { kind: "replace" };
	const added = markdown.slice(base.length);
	return /^\r?\n/.test(added) ? { kind: "append", markdown: added } : { kind: "replace" };
}
