import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { LiveCallMeta } from "#types/liveCall.ts";

/** The title of the note that a call is recorded into: null without one, undefined until it is known. */
export function useLiveCallNoteTitle(meta: LiveCallMeta | undefined): string | null | undefined {
	const noteId = meta?.sessionId ? meta.noteId : null;
	const [named, setNamed] = useState<{ noteId: number; title: string } | null>(null);
	useEffect(() => {
		if (noteId === null) return;
		let isGone = false;
		const name = (title = "") => {
			if (!isGone) setNamed({ noteId, title: title.trim() });
		};
		bridge.getNote(noteId).then(
			(note) => name(note?.title),
			() => name(),
		);
		const stop = bridge.onNoteUpdated(({ id, title }) => id === noteId && name(title));
		return () => {
			isGone = true;
			stop();
		};
	}, [noteId]);
	if (noteId === null) return null;
	return named?.noteId === noteId ? named.title || null : undefined;
}
