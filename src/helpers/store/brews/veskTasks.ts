/*
 * Stores the tasks in the `actions` table and reports expected failures as result objects with an
 * error code. Creating and updating both validate before they write, and an edit of a built-in row
 * goes through the same insertion as a new task. One row can carry the `is_default` mark; the mark
 * is moved by one method and protects its row from deletion by another. Notes point to a task
 * through `attached_action_id`, so deletion clears those references in the same transaction.
 */
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { ActionItem, VeskTaskMutationResult } from "#types/store.ts";
import type { ActionDeleteResult, ActionUpdates, DefaultActionResult } from "#types/storeResults.ts";
import { taskText } from "#utils/brews/taskText.ts";
import {
	VESK_TASK_MAX_COUNT,
	type VeskTaskInput,
	validateVeskTaskInput,
} from "#utils/brews/veskTaskValidation.ts";

export type VeskTasksStore = ReturnType<typeof veskTasksStore>;

export const veskTasksStore = (ctx: StoreContext) => {
	const find = (id: number | bigint) =>
		ctx.sql<ActionItem>("SELECT * FROM actions WHERE id = ?").get(id) ?? null;
	const marked = () =>
		ctx.sql<ActionItem>("SELECT * FROM actions WHERE is_default = 1 LIMIT 1").get() ?? null;

	const create = (input: VeskTaskInput): VeskTaskMutationResult => {
		const checked = validateVeskTaskInput(input);
		if (!checked.ok) return refuse(checked);
		// Built-in rows count towards the limit too, and so do the copies that editing them
		// produces.
		const count = ctx.sql<{ n: number }>("SELECT count(*) AS n FROM actions").get()?.n ?? 0;
		if (count >= VESK_TASK_MAX_COUNT) {
			return refuse({ code: "limitReached", params: { max: VESK_TASK_MAX_COUNT } });
		}
		// A new task goes to the end: if the highest `sort_order` is 7, it gets 8. On an empty
		// table `max` gives one row holding NULL, so `coalesce` makes the first value 1.
		const { lastInsertRowid } = ctx
			.sql(
				`INSERT INTO actions (name, description, prompt, icon, sort_order)
				SELECT :name, :description, :prompt, :icon, coalesce(max(sort_order), 0) + 1 FROM actions`,
			)
			.run(checked.value);
		return { success: true, action: find(lastInsertRowid) as ActionItem };
	};

	/** "Tutorial", "Tutorial 2" and so on; the name itself when all are taken. */
	const uniqueName = (name: string): string => {
		const all = ctx.sql<ActionItem>("SELECT * FROM actions").all();
		// Both the stored name and the text from `taskText` count as taken, because the two can
		// differ for one row.
		const shown = all.flatMap((action) => [action.name, taskText(i18nMain, action, "name")]);
		const isTaken = (candidate: string) => shown.includes(candidate);
		if (!isTaken(name)) return name;
		// The first gap wins: with "Tutorial" and "Tutorial 3" taken, the result is "Tutorial 2".
		for (let number = 2; number <= 999; number++) {
			if (!isTaken(`${name} ${number}`)) return `${name} ${number}`;
		}
		return name;
	};

	// Notes with a `deleted_at` are left out of the count.
	const countNotesUsingAction = ctx.attemptOr(
		"Error counting notes for action",
		"notes",
		() => 0,
		(id: number): number =>
			ctx
				.sql<{ n: number }>(
					"SELECT count(*) AS n FROM notes WHERE attached_action_id = ? AND deleted_at IS NULL",
				)
				.get(id)?.n ?? 0,
	);

	return {
		getActions: ctx.attempt("Error getting actions", "notes", () =>
			ctx.sql<ActionItem>("SELECT * FROM actions ORDER BY sort_order, created_at").all(),
		),

		getAction: ctx.attempt("Error getting action", "notes", (id: number) => find(id)),

		createAction: ctx.attempt(
			"Error creating action",
			"notes",
			(name: string, description: string | null, prompt: string, icon?: string | null) =>
				create({ name, description, prompt, icon }),
		),

		/** A built-in VeskTask is refreshed at every start, so its edit becomes a copy that the user owns. */
		updateAction: ctx.attempt(
			"Error updating action",
			"notes",
			(id: number, updates: ActionUpdates): VeskTaskMutationResult => {
				const action = find(id);
				if (!action) return refuse({ code: "notFound" });
				// An undefined value leaves the stored one as it is, while null is kept and
				// overwrites it in the merge.
				const given = Object.entries(updates ?? {}).filter(([, value]) => value !== undefined);
				const merged: ActionItem = { ...action, ...Object.fromEntries(given) };
				// The merged row is checked, not just the updates, so a partial edit must still
				// give a valid whole.
				const checked = validateVeskTaskInput(merged);
				if (!checked.ok) return refuse(checked);
				if (action.is_builtin) {
					// The built-in row itself still holds its name, so editing just the prompt of
					// "Tutorial" yields "Tutorial 2". A refusal from `create`, such as a reached
					// limit, is passed on without `forkedFrom`.
					const copy = create({ ...checked.value, name: uniqueName(checked.value.name) });
					return copy.success ? { ...copy, forkedFrom: action.id } : copy;
				}
				ctx
					.sql(
						`UPDATE actions SET name = :name, description = :description, prompt = :prompt, icon = :icon,
							sort_order = :sortOrder, updated_at = datetime('now') WHERE id = :id`,
					)
					.run({ ...checked.value, sortOrder: merged.sort_order, id });
				return { success: true, action: find(id) as ActionItem };
			},
		),

		/** What notes without a VeskTask of their own brew with. `previous` lost the mark. */
		setDefaultAction: ctx.attempt(
			"Error setting default action",
			"notes",
			(id: number): DefaultActionResult => {
				const action = find(id);
				if (!action) return { success: false, error: "notFound" };
				const previous = marked();
				// Nothing is written when the mark is already there; the null says that no other
				// task lost it.
				if (previous?.id === action.id) return { success: true, action, previous: null };
				// One statement moves the mark, so no state without one lies in between. With the
				// mark on 3 and `id` 5, rows 3 and 5 are touched and get 0 and 1.
				ctx.sql("UPDATE actions SET is_default = (id = ?) WHERE is_default = 1 OR id = ?").run(id, id);
				return {
					success: true,
					action: find(id) as ActionItem,
					previous: previous && find(previous.id),
				};
			},
		),

		/** Brews that it made keep its name. */
		deleteAction: ctx.attempt("Error deleting action", "notes", (id: number): ActionDeleteResult => {
			const action = find(id);
			if (!action) return { success: false, error: "notFound" };
			if (action.is_default) return { success: false, error: "cannotDeleteDefault" };
			// Counted before the transaction, since afterwards no note refers to the task any
			// more.
			const detachedNoteCount = countNotesUsingAction(id);
			// Notes in the trash are detached as well: with two live notes and one deleted one,
			// three lose the reference but the result says 2.
			ctx.transaction(() => {
				ctx.sql("UPDATE notes SET attached_action_id = NULL WHERE attached_action_id = ?").run(id);
				ctx.sql("DELETE FROM actions WHERE id = ?").run(id);
			});
			return { success: true, id, detachedNoteCount };
		}),

		countNotesUsingAction,
	};
};

type Refusal = Extract<VeskTaskMutationResult, { success: false }>;
/**
 * `errorParams` is absent, not undefined, when there are no params.
 */
const refuse = ({ code, params }: { code: Refusal["error"]; params?: Record<string, number> }): Refusal => ({
	success: false,
	error: code,
	...(params && { errorParams: params }),
});
