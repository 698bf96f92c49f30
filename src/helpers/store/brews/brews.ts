import type { NotesStore } from "#helpers/store/notes/notes.ts";
import { BREWS_COPIED_MARKER } from "#helpers/store/schema/migrate.ts";
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { Failure } from "#types/result.ts";
import type { NoteBrew, NoteItem } from "#types/store.ts";
import type { BrewCreateResult, NoteRepairPreview, NoteRepairResult } from "#types/storeResults.ts";
import {
	appendBrewChipMarkdown,
	contentHasBrewChip,
	findBrewChipsInContent,
	stripForgedBrewChips,
	withoutBrewChips,
} from "#utils/brews/brewChipMarkdown.ts";
import { hashOfNote } from "#utils/brews/noteSourceHash.ts";
import { planNoteRepetitionRepair } from "#utils/transcript/noteRepetitionRepair.ts";
import { serializeTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { collapseMarkdownRepetition } from "#utils/transcript/transcriptRepetition.ts";

export type BrewsStore = ReturnType<typeof brewsStore>;

export const brewsStore = (ctx: StoreContext, notes: Pick<NotesStore, "getNote" | "updateNote">) => {
	const getBrewsForNote = ctx.attempt("Error getting brews for note", "notes", (noteId: number) =>
		ctx
			.sql<NoteBrew>("SELECT * FROM note_brews WHERE note_id = ? ORDER BY created_at DESC, id DESC")
			.all(noteId),
	);

	/** A model's answer without its loops, and without links to brews that it made up. */
	const clean = (noteId: number, answer: string): string => {
		const { text, collapsed, removedChars, repeats } = collapseMarkdownRepetition(answer);
		if (collapsed) {
			ctx.log.warn(
				"Collapsed repeated brew output before storing",
				{ noteId, removedChars, repeats },
				"notes",
			);
		}
		const { text: unlinked, stripped } = stripForgedBrewChips(text);
		if (stripped > 0) {
			ctx.log.warn("Stripped forged brew chip tokens from model output", { noteId, stripped }, "notes");
		}
		return unlinked.trim() || text.trim() || answer;
	};

	/** The next summary that comes by itself begins behind these. Words that came while one was written are in none yet. */
	const markRead = ({
		note_id,
		source_content_hash: hash,
		source_transcription_id: recordingId,
	}: NoteBrew) => {
		const note = recordingId === null && hash ? notes.getNote(note_id) : null;
		const isWhole = note !== null && hash === hashOfNote(note);
		ctx
			.sql("UPDATE transcriptions SET is_summarised = 1 WHERE id = ? OR (note_id = ? AND text <> '')")
			.run(recordingId, isWhole ? note_id : null);
	};

	/**
	 * Summaries that have gone leave no chip, which would open nothing. What is left takes the place of their copy: files
	 * and searches would still show it.
	 */
	const forget = (note: NoteItem, gone: readonly NoteBrew[]) => {
		const others = getBrewsForNote(note.id);
		const isCopied = others.length === 0 || gone.some(({ content }) => content === note.enhanced_content);
		const left = others.find((one) => one.source_transcription_id === null);
		return notes.updateNote(note.id, {
			content: withoutBrewChips(note.content, gone),
			...(isCopied && {
				enhanced_content: left?.content ?? null,
				enhanced_at_content_hash: left?.source_content_hash ?? null,
			}),
		});
	};

	/** Of one note, to another; their chips go with them. */
	const move = (moved: readonly NoteBrew[], targetId: number): boolean => {
		const newest = moved.toSorted((one, other) => other.id - one.id)[0];
		const [source, target] = [notes.getNote(newest?.note_id ?? 0), notes.getNote(targetId)];
		if (!newest || !source || !target) return false;
		for (const { id } of moved) ctx.sql("UPDATE note_brews SET note_id = ? WHERE id = ?").run(targetId, id);
		const chips = moved.toSorted((one, other) => one.id - other.id);
		const content = chips.reduce(
			(text, { id: brewId, action_name, created_at: createdAt }) =>
				appendBrewChipMarkdown(text, { brewId, title: action_name ?? "", createdAt }),
			target.content,
		);
		notes.updateNote(targetId, { content, enhanced_content: target.enhanced_content || newest.content });
		forget(source, moved);
		return true;
	};

	const planRepair = (noteId: number) => {
		const note = notes.getNote(noteId);
		return note && planNoteRepetitionRepair(note, getBrewsForNote(noteId));
	};
	const failed = (error: string): Failure => ({ success: false, error });
	const about = (noteId: number) => ({ noteId });

	return {
		createBrew: ctx.attempt(
			"Error creating brew",
			"notes",
			(
				noteId: number,
				actionId: number | null,
				actionName: string | null,
				content: string | null,
				sourceContentHash: string | null = null,
				sourceTranscriptionId: number | null = null,
			): BrewCreateResult => {
				const answer = String(content ?? "").trim();
				if (!answer) return failed("Brew content is required");
				// From now on a note without a brew is one whose brew was deleted: the next start must not bring it back.
				ctx.sql("INSERT OR IGNORE INTO app_meta (key, value) VALUES (?, 'done')").run(BREWS_COPIED_MARKER);
				const brew = ctx
					.sql<NoteBrew>(
						`INSERT INTO note_brews (note_id, action_id, action_name, content, source_content_hash,
							source_transcription_id) VALUES (?, ?, ?, ?, ?, ?) RETURNING *`,
					)
					.get(
						noteId,
						actionId ?? null,
						actionName || "VeskTask",
						clean(noteId, answer),
						sourceContentHash,
						sourceTranscriptionId,
					);
				markRead(brew as NoteBrew);
				return { success: true, brew: brew as NoteBrew };
			},
		),

		/** The newest first. */
		getBrewsForNote,

		/** Note id to number; notes without unread brews are left out. */
		getUnreadBrewCounts: ctx.attemptOr(
			"Error counting unread brews",
			"notes",
			() => ({}),
			(): Record<number, number> => {
				const rows = ctx
					.sql<{ id: number; n: number }>(
						`SELECT n.id, count(*) AS n FROM note_brews b JOIN notes n ON n.id = b.note_id
						WHERE b.seen_at IS NULL AND n.deleted_at IS NULL GROUP BY n.id`,
					)
					.all();
				return Object.fromEntries(rows.map(({ id, n }) => [id, n]));
			},
		),

		markBrewsSeen: ctx.attemptOr(
			"Error marking brews seen",
			"notes",
			() => ({ success: false, changed: 0 }),
			(noteId: number) => {
				const { changes } = ctx
					.sql("UPDATE note_brews SET seen_at = datetime('now') WHERE note_id = ? AND seen_at IS NULL")
					.run(noteId);
				return { success: true, changed: changes };
			},
			about,
		),

		/** The user's own words. The note's copy follows only when it was made from the same text. */
		updateBrew: ctx.attempt(
			"Error updating brew",
			"notes",
			(id: number, { content }: { content: string }): BrewCreateResult => {
				if (!String(content ?? "").trim()) return failed("Brew content is required");
				const brew = ctx
					.sql<NoteBrew>("UPDATE note_brews SET content = ? WHERE id = ? RETURNING *")
					.get(content, id);
				if (!brew) return failed("Brew not found");
				const note = notes.getNote(brew.note_id);
				const [newest] = getBrewsForNote(brew.note_id);
				const hash = brew.source_content_hash;
				if (note && hash && newest?.id === id && note.enhanced_at_content_hash === hash) {
					notes.updateNote(note.id, { enhanced_content: content });
				}
				return { success: true, brew };
			},
		),

		deleteBrew: ctx.attempt("Error deleting brew", "notes", (id: number) =>
			ctx.transaction(() => {
				const brew = ctx.sql<NoteBrew>("DELETE FROM note_brews WHERE id = ? RETURNING *").get(id);
				if (!brew) return { success: false };
				const note = notes.getNote(brew.note_id);
				return note ? forget(note, [brew]) : { success: true, note };
			}),
		),

		/** Summaries of one recording go with it. Answers whether there were any. */
		moveBrews: (recordingId: number, sourceId: number, targetId: number): boolean => {
			const where = "source_transcription_id = ? AND note_id = ?";
			return move(
				ctx.sql<NoteBrew>(`SELECT * FROM note_brews WHERE ${where}`).all(recordingId, sourceId),
				targetId,
			);
		},
		/** A chip that was cut out of one note and pasted into another takes its summary along. Answers the notes that have lost one. */
		followBrewChips: ctx.attempt("Error moving brews with their chips", "notes", (noteId: number) =>
			ctx.transaction(() => {
				const left = findBrewChipsInContent(notes.getNote(noteId)?.content).flatMap(({ brewId }) => {
					const brew = ctx.sql<NoteBrew>("SELECT * FROM note_brews WHERE id = ?").get(brewId);
					const owner = brew && brew.note_id !== noteId && notes.getNote(brew.note_id);
					const isCut = owner && !contentHasBrewChip(owner.content, brewId);
					return isCut && move([brew], noteId) ? owner.id : [];
				});
				return [...new Set(left)].flatMap((id) => notes.getNote(id) ?? []);
			}),
		),

		previewNoteRepetitionRepair: ctx.attemptOr(
			"Failed to preview note repair",
			"notes",
			failed,
			(noteId: number): NoteRepairPreview => {
				const plan = planRepair(noteId);
				if (!plan) return failed("Note not found");
				const { repairable, removedChars, diagnosis, transcript } = plan;
				return {
					success: true,
					noteId,
					repairable,
					removedChars,
					diagnosis,
					transcript: transcript && { before: transcript.before, after: transcript.after },
					brewCount: plan.brews.length,
				};
			},
			about,
		),

		repairNoteRepetition: ctx.attemptOr(
			"Failed to repair note",
			"notes",
			failed,
			(noteId: number): NoteRepairResult => {
				const plan = planRepair(noteId);
				if (!plan) return failed("Note not found");
				if (!plan.repairable) return { success: true, noteId, repaired: false, removedChars: 0 };
				const { transcript, enhancedContent, removedChars } = plan;
				const changes = {
					...(transcript && {
						transcript: transcript.segments
							? serializeTranscriptSegments(transcript.segments)
							: transcript.text,
					}),
					...(enhancedContent !== null && { enhanced_content: enhancedContent }),
				};
				ctx.transaction(() => {
					for (const { id, content } of plan.brews) {
						ctx.sql("UPDATE note_brews SET content = ? WHERE id = ?").run(content, id);
					}
					if (Object.keys(changes).length > 0) notes.updateNote(noteId, changes);
				});
				const brewsRepaired = plan.brews.length;
				ctx.log.info("Repaired repeated text in note", { noteId, removedChars, brewsRepaired }, "notes");
				const note = notes.getNote(noteId) as NoteItem;
				return { success: true, noteId, repaired: true, removedChars, brewsRepaired, note };
			},
			about,
		),
	};
};
