type Text = string | null | undefined;

interface PendingEditMergeInput {
	/** As last received from the store. */
	base: Text;
	/** As it stands in the editor. */
	local: Text;
	/** As the store has it now. */
	incoming: Text;
	/** As last sent to the store by this editor. */
	ownWrite?: Text;
}
type PendingEditMergeReason =
	"own_write" | "unchanged" | "local_clean" | "not_append" | "not_block" | "already_present" | "appended";

/** A body was written elsewhere while it is being edited here: what was added below joins, else the typing wins. */
export function mergePendingEdit(input: PendingEditMergeInput): {
	content: string;
	reason: PendingEditMergeReason;
} {
	const [base, local, incoming] = [input.base ?? "", input.local ?? "", input.incoming ?? ""];
	const keep = (reason: PendingEditMergeReason) => ({ content: local, reason });
	if (incoming === input.ownWrite) return keep("own_write");
	if (incoming === base) return keep("unchanged");
	if (local === base) return { content: incoming, reason: "local_clean" };
	const trimmed = base.trimEnd(); // whoever appends a block trims the old text first
	if (!incoming.startsWith(trimmed)) return keep("not_append");
	const added = trimmed ? incoming.slice(trimmed.length) : `\n\n${incoming.trimStart()}`;
	if (!added.trim() || !/^\r?\n/.test(added)) return keep("not_block");
	if (local.includes(added.trim())) return keep("already_present");
	return { content: local.trimEnd() + added, reason: "appended" };
}

export const mergePendingTitle = (base: string, local: string, incoming: string): string =>
	local === base ? incoming : local;
