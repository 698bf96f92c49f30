import type { NotesStore } from "#helpers/store/notes/notes.ts";
import { BREWS_COPIED_MARKER, LAST_MARKING_BREW } from "#helpers/store/schema/migrate.ts";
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
import { picturesAsLinks } from "#utils/brews/picturesAsLinks.ts";
import { isIntroduction } from "#utils/reasoning/isIntroduction.ts";
import { withoutFence } from "#utils/reasoning/withoutFence.ts";
import { planNoteRepetitionRepair } from "#utils/transcript/noteRepetitionRepair.ts";
import { serializeTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { collapseMarkdownRepetition } from "#utils/transcript/transcriptRepetition.ts";

/** What a model says before its summary, or when and with whom somebody has spoken. */
const FIRST_LINE = /^[^\n#]+[:：]\s*\n\s*(?=#{1,6} |`{3}|~{3})/;

/** Notes that hold a chip; its values come from `chipOf`. The index knows where to look. */
const HAS_CHIP = "id IN (SELECT rowid FROM notes_fts WHERE notes_fts MATCH ?) AND instr(content, ?)";
const chipOf = ({ id }: Pick<NoteBrew, "id">) => [`content : "brew ${id}"`, `[brew:${id}|`];

export type BrewsStore = ReturnType<typeof brewsStore>;

export const brewsStore = (ctx: StoreContext, notes: Pick<NotesStore, "getNote" | "updateNote">) => {
	const getBrewsForNote = ctx.attempt("Error getting brews for note", "notes", (noteId: number) =>
		ctx
			.sql<NoteBrew>("SELECT * FROM note_brews WHERE note_id = ? ORDER BY created_at DESC, id DESC")
			.all(noteId),
	);

	/** Of notes that have gone for good: their chips may be on the clipboard, or come back by undoing. */
	const released = new Map<number, NoteBrew>();
	const findBrew = (id: number) => ctx.sql<NoteBrew>("SELECT * FROM note_brews WHERE id = ?").get(id);
	/** Whichever note has it: chips know no more than its number. */
	const getBrew = ctx.attempt(
		"Error getting brew",
		"notes",
		(id: number): NoteBrew | null => findBrew(id) ?? released.get(id) ?? null,
	);

	/** A model's answer without its wrapping, its loops, its pictures, and links to brews that it made up. */
	const clean = (noteId: number, answer: string): string => {
		const { text, collapsed, removedChars, repeats } = collapseMarkdownRepetition(
			withoutFence(answer.replace(FIRST_LINE, (line) => (isIntroduction(line) ? "" : line))),
		);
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
		return picturesAsLinks(unlinked.trim() || text.trim() || answer);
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

	/** The note is found by its words, too. */
	const give = ({ id, content }: NoteBrew, noteId: number) => {
		ctx.sql("UPDATE note_brews SET note_id = ? WHERE id = ?").run(noteId, id);
		ctx
			.sql("UPDATE notes SET enhanced_content = ? WHERE id = ? AND ifnull(enhanced_content, '') = ''")
			.run(content, noteId);
	};
	/** To a note that still shows its chip, and is none of those that `leaving` selects. Answers the note's id. */
	const passOn = (brew: NoteBrew, leaving: string, value: unknown): number | undefined => {
		const heir = ctx
			.sql<Pick<NoteItem, "id">>(
				`SELECT id FROM notes WHERE ${HAS_CHIP}
				AND NOT EXISTS (SELECT 1 FROM (${leaving}) leaving WHERE leaving.id = notes.id)
				ORDER BY deleted_at IS NOT NULL, id LIMIT 1`,
			)
			.get(...chipOf(brew), value)?.id;
		if (heir !== undefined) give(brew, heir);
		return heir;
	};

	/** Of one note, to another; their chips go with them. */
	const move = (moved: readonly NoteBrew[], targetId: number): boolean => {
		const chips = moved.toSorted((one, other) => one.id - other.id);
		const [source, target] = [notes.getNote(moved[0]?.note_id ?? 0), notes.getNote(targetId)];
		if (!source || !target) return false;
		for (const brew of chips.toReversed()) give(brew, targetId);
		const content = chips.reduce(
			(text, { id: brewId, action_name, created_at: createdAt }) =>
				appendBrewChipMarkdown(text, { brewId, title: action_name ?? "", createdAt }),
			target.content,
		);
		notes.updateNote(targetId, { content });
		forget(source, moved);
		return true;
	};

	/** Those that windows show. */
	const liveNotes = (ids: readonly (number | undefined)[]): NoteItem[] =>
		Array.from(new Set(ids), (id = 0) => notes.getNote(id)).filter(
			(note): note is NoteItem => note?.deleted_at === null,
		);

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
					) as NoteBrew;
				ctx.sql("UPDATE app_meta SET value = ? WHERE key = ?").run(String(brew.id), LAST_MARKING_BREW);
				return { success: true, brew };
			},
		),

		getBrew,
		/** The newest first. */
		getBrewsForNote,
		/** With those of other notes whose chips were copied into this one: for whatever reads it as it is shown. */
		getShownBrews: ({ id: noteId, content }: Pick<NoteItem, "id" | "content">): NoteBrew[] => {
			const own = getBrewsForNote(noteId);
			const shown = new Set(findBrewChipsInContent(content).map(({ brewId }) => brewId));
			for (const { id } of own) shown.delete(id);
			return [...own, ...Array.from(shown).flatMap((id) => getBrew(id) ?? [])];
		},

		/** Its own, and those into which its chip was copied. */
		getNotesWithBrew: (brew: NoteBrew): NoteItem[] => {
			const copies = ctx
				.sql<Pick<NoteItem, "id">>(`SELECT id FROM notes WHERE ${HAS_CHIP}`)
				.all(...chipOf(brew));
			return liveNotes([brew.note_id, ...copies.map(({ id }) => id)]);
		},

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

		/** Of its note. Another one that shows its chip has it from now on. */
		deleteBrew: ctx.attempt("Error deleting brew", "notes", (id: number) =>
			ctx.transaction(() => {
				const brew = findBrew(id);
				if (!brew) return { success: false, changed: [] };
				released.delete(id);
				const heir = passOn(brew, "SELECT ? AS id", brew.note_id);
				if (heir === undefined) ctx.sql("DELETE FROM note_brews WHERE id = ?").run(id);
				const note = notes.getNote(brew.note_id);
				if (note) forget(note, [brew]);
				return { success: true, changed: liveNotes([brew.note_id, heir]) };
			}),
		),

		/**
		 * Of all notes that `leaving` selects, which go for good. What another note still shows lives on there; the others go
		 * from the disk. Answers the notes that have more summaries now.
		 */
		releaseBrews: (leaving: string, value: unknown): NoteItem[] => {
			const brews = ctx.sql<NoteBrew>(`SELECT * FROM note_brews WHERE note_id IN (${leaving})`).all(value);
			const heirs = brews.map((brew) => {
				const heir = passOn(brew, leaving, value);
				if (heir === undefined) released.set(brew.id, brew);
				return heir;
			});
			ctx.sql(`DELETE FROM note_brews WHERE note_id IN (${leaving})`).run(value);
			return liveNotes(heirs);
		},

		/** Summaries of one recording go with it. Answers whether there were any. */
		moveBrews: (recordingId: number, sourceId: number, targetId: number): boolean => {
			const where = "source_transcription_id = ? AND note_id = ?";
			return move(
				ctx.sql<NoteBrew>(`SELECT * FROM note_brews WHERE ${where}`).all(recordingId, sourceId),
				targetId,
			);
		},
		/**
		 * A chip that was cut out of one note and pasted into another takes its summary along, also out of a note that has gone
		 * since. One that stood there `before` may have been copied. Answers the notes that this has changed.
		 */
		followBrewChips: ctx.attempt("Error moving brews", "notes", (noteId: number, before: string = "") =>
			ctx.transaction(() => {
				const changed = findBrewChipsInContent(notes.getNote(noteId)?.content).flatMap(({ brewId }) => {
					if (contentHasBrewChip(before, brewId)) return [];
					const brew = findBrew(brewId);
					const gone = brew ? undefined : released.get(brewId);
					if (gone) {
						const columns = Object.keys(gone);
						const values = columns.map((column) => `:${column}`);
						ctx.sql(`INSERT INTO note_brews (${columns.join()}) VALUES (${values.join()})`).run(gone);
						give(gone, noteId);
						return noteId;
					}
					const owner = brew && brew.note_id !== noteId && notes.getNote(brew.note_id);
					const isCut = owner && !contentHasBrewChip(owner.content, brewId);
					return isCut && move([brew], noteId) ? [owner.id, noteId] : [];
				});
				return liveNotes(changed);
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
