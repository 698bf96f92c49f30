/*
 * Holds the state behind the dialog in which VeskTasks are written, tried and deleted. The draft
 * shown is what was written, or else the first task of the shared store; edits go into React state
 * and into a variable of the module, which outlives the dialog. Saving, deleting and previewing go
 * out through the bridge or the given onPreview, and whatever they refuse ends in one refusal.
 * Saved tasks are put into the store, from which the list and the comparison with the draft are
 * derived anew.
 */
import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { ActionPreviewResult } from "#renderer/brews/previewAction.ts";
import type { ActionItem, NoteBrew } from "#types/store.ts";
import { settle } from "#utils/lib/settle.ts";
import { draftOf, isChanged, newDraft, trimmed, type VeskTaskDraft } from "./veskTaskDraft.ts";
import {
	getActionDisplayDescription,
	getActionDisplayName,
	loadActions,
	putAction,
	useActions,
} from "./veskTaskStore.ts";

export type PreviewTask = (task: Pick<ActionItem, "name" | "prompt">) => Promise<ActionPreviewResult>;
/**
 * A failed preview is taken over as it is, while failed saves and deletions are turned into this
 * form.
 */
interface Refusal {
	code: string;
	params?: Record<string, string | number>;
	advice?: string | null;
}

/** Whoever leaves a page of the settings isn't asked: what was written there stands there again. */
let unsaved: VeskTaskDraft | null = null;

/** What the manager of VeskTasks shows and does. Closing it forgets everything but the words that weren't saved. */
export function useVeskTaskManager(onPreview?: PreviewTask) {
	const actions = useActions();
	useEffect(() => void loadActions(), []);
	const [written, setWritten] = useState(unsaved);
	// State and module variable have to change together, or a reopened manager would show other
	// words than were left. Just edit passes false; any other write forgets the unsaved words.
	const write = (next: VeskTaskDraft | null, isSaved = true) => {
		setWritten(next);
		unsaved = isSaved ? null : next;
	};
	// Saving and previewing may overlap, so each updates its own flag from the latest state and
	// leaves the other alone.
	const [busy, setBusy] = useState({ saving: false, previewing: false });
	const [refusal, refuse] = useState<Refusal | null>(null);
	const [isCut, setIsCut] = useState(false);
	const [preview, showPreview] = useState<NoteBrew | null>(null);

	const [first] = actions;
	// The displayed name and description replace the stored ones. hasChanged compares with this
	// same form, so a task that was just selected doesn't count as changed.
	const storedDraft = (action: ActionItem) => ({
		...draftOf(action),
		name: getActionDisplayName(action),
		description: getActionDisplayDescription(action),
	});
	// After open(null) the first task is shown again; with an empty list there is no draft at all.
	const draft = written ?? (first ? storedDraft(first) : null);
	// Undefined for a new draft, whose id is null, and for a task that has been deleted meanwhile.
	const selected = actions.find(({ id }) => id === draft?.id);
	const open = (next: VeskTaskDraft | null) => {
		write(next);
		refuse(null);
		setIsCut(false);
	};

	const save = async () => {
		if (!draft) return;
		setBusy((now) => ({ ...now, saving: true }));
		refuse(null);
		const { name, description, prompt, icon } = trimmed(draft);
		// Without an id the task is created, otherwise updated; both answers are handled alike
		// below.
		const answer = await settle(
			draft.id === null
				? bridge.createAction(name, description, prompt, icon)
				: bridge.updateAction(draft.id, { name, description, prompt, icon }),
		);
		setBusy((now) => ({ ...now, saving: false }));
		if (!answer.success) {
			return refuse({ code: answer.error, params: "errorParams" in answer ? answer.errorParams : undefined });
		}
		// Shows the task without waiting for an event. Should one follow for the same id, it
		// replaces the entry and adds no second.
		putAction(answer.action);
		// Gives a new draft its id, so that saving again updates this task instead of creating
		// another.
		write(draftOf(answer.action));
	};
	const runPreview = async () => {
		if (!draft || !onPreview) return;
		setBusy((now) => ({ ...now, previewing: true }));
		refuse(null);
		setIsCut(false);
		const task = trimmed(draft);
		const answer = await onPreview(task);
		setBusy((now) => ({ ...now, previewing: false }));
		if (!answer.ok) return refuse(answer);
		setIsCut(answer.truncated);
		// Made up here from the answer's text, under the trimmed name, so that a preview has the
		// type of a summary; it has no source hash and belongs to no task.
		showPreview({
			id: -1,
			note_id: -1,
			action_id: null,
			action_name: task.name,
			content: answer.text,
			source_content_hash: null,
			source_transcription_id: null,
			created_at: new Date().toISOString(),
			seen_at: null,
		});
	};
	const remove = async (id: number) => {
		// The list isn't touched here: the store drops the task when it hears of the deletion.
		const answer = await settle(bridge.deleteAction(id));
		// Deleting another task than the shown one leaves the draft and its unsaved words alone.
		if (!answer.success) refuse({ code: answer.error });
		else if (id === draft?.id) open(null);
	};

	return {
		actions,
		draft,
		isBuiltIn: selected?.is_builtin === 1,
		hasChanged: draft !== null && isChanged(draft, selected ? storedDraft(selected) : null),
		// The first edit copies the whole shown draft into written, so from then on it no longer
		// follows the store.
		edit: (change: Partial<VeskTaskDraft>) => draft && write({ ...draft, ...change }, false),
		select: (action: ActionItem) => open(storedDraft(action)),
		startNew: () => open(newDraft),
		discard: () => open(null),
		save,
		remove,
		runPreview: onPreview && runPreview,
		busy,
		refusal,
		isCut,
		preview,
		closePreview: () => showPreview(null),
	};
}
export type VeskTaskManager = ReturnType<typeof useVeskTaskManager>;
