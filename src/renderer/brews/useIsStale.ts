import { useEffect, useState } from "react";
import type { NoteBrew, NoteItem } from "#types/store.ts";
import { hashOfNote, isCurrentHashFormat } from "#utils/brews/noteSourceHash.ts";

/** Long notes take a while: it waits until nobody types. */
const REST_MS = 500;

/** Whether the note has changed since its newest summary. One of a single recording says nothing of the note. */
export function useIsStale(note: NoteItem, newest: NoteBrew | undefined): boolean {
	const { content, transcript, enhanced_at_content_hash: noteHash } = note;
	const hash = newest?.source_content_hash;
	const isOfNote = newest?.source_transcription_id == null || hash === noteHash;
	const [isStale, setIsStale] = useState(false);
	const isComparable = isCurrentHashFormat(hash) && isOfNote;
	useEffect(() => {
		if (!isComparable) return;
		const compare = () => setIsStale(hashOfNote({ content, transcript }) !== hash);
		const timer = setTimeout(compare, REST_MS);
		return () => clearTimeout(timer);
	}, [content, transcript, hash, isComparable]);
	return isComparable && isStale;
}
