import { type Dispatch, type SetStateAction, useEffect, useMemo, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { hasOwnName, namesInLines, shownName } from "#utils/transcript/speakerLooks.ts";
import {
	applyTranscriptSpeakerPatch,
	lockTranscriptSpeaker,
	type SpeakerPatch,
} from "#utils/transcript/transcriptSpeakerState.ts";

type Names = Readonly<Record<string, string>>;

export interface UseTranscriptSpeakerActionsOptions {
	noteId: number;
	/** All lines of the note, also where only some are shown: what is written replaces the transcript. */
	segments: readonly TranscriptSegment[];
	/** The running recording owns the lines: a name is stored and told to it, lines stay. */
	isRecording?: boolean;
	onLiveSpeakerLock?: (speakerId: string, displayName: string) => void;
	/**
	 * Writes the lines as the note's transcript. `base` is what they were made from: `applyTranscriptEdit` keeps what has
	 * been dictated since.
	 */
	persistSegments: (edited: TranscriptSegment[], base: readonly TranscriptSegment[]) => Promise<void> | void;
}
export interface TranscriptSpeakerActions {
	/** What people call the speakers of this note, by speaker id. */
	speakerMappings: Names;
	setSpeakerMappings: Dispatch<SetStateAction<Names>>;
	/** Every name of this transcript once, to choose from. */
	knownSpeakers: { id?: number; display_name: string; email: null }[];
	/** Those that write fail with the store's error. */
	handleMapSpeaker: (speakerId: string, displayName: string) => Promise<void>;
	handleConfirmSuggestion: (speakerId: string, suggestedName: string, profileId?: number) => Promise<void>;
	handleDismissSuggestion: (speakerId: string) => Promise<void>;
	selectedSegmentIds: ReadonlySet<string>;
	handleToggleSelect: (segmentId: string) => void;
	handleClearSelection: () => void;
	/** Names the selected lines only, not their speakers. */
	handleBulkAssignName: (displayName: string) => Promise<void>;
	handleDeleteSelected: () => Promise<void>;
}

const noNames: Names = {};
const noLines: ReadonlyMap<string, string | undefined> = new Map();
const noSuggestion = { suggestedName: undefined, suggestedProfileId: undefined };
const named = (speakerName: string): SpeakerPatch => ({
	speakerName,
	speakerIsPlaceholder: false,
	...noSuggestion,
});

/** Who speaks in a note, as the user says it; one for each view of a transcript. */
export function useTranscriptSpeakerActions({
	noteId,
	segments,
	isRecording = false,
	onLiveSpeakerLock,
	persistSegments,
}: UseTranscriptSpeakerActionsOptions): TranscriptSpeakerActions {
	const [given, setSpeakerMappings] = useState(noNames);
	const [selected, select] = useState(noLines);
	const [shownNoteId, setShownNoteId] = useState(noteId);
	if (shownNoteId !== noteId) {
		setShownNoteId(noteId);
		setSpeakerMappings(noNames);
		select(noLines);
	}

	useEffect(() => {
		let isGone = false;
		inBackground(logger, "Loading the names of speakers", async () => {
			const rows = await bridge.getSpeakerMappings(noteId);
			if (isGone) return;
			const stored = Object.fromEntries(rows.map((row) => [row.speaker_id, row.display_name]));
			setSpeakerMappings((since) => ({ ...stored, ...since }));
		});
		return () => {
			isGone = true;
		};
	}, [noteId]);

	// Ids are places: once the transcript has changed, one may mean a line that nobody has selected.
	const selectedSegmentIds = useMemo(() => {
		const said = new Map(segments.map(({ id, text }) => [id, text]));
		const isSame = (id: string, text?: string) => (said.get(id) ?? text) === text;
		return new Set([...selected].flatMap(([id, text]) => (isSame(id, text) ? [id] : [])));
	}, [segments, selected]);
	const hasSelection = selectedSegmentIds.size > 0;
	useEffect(() => {
		if (!hasSelection) return;
		const clearOnEscape = ({ key }: KeyboardEvent) => key === "Escape" && select(noLines);
		window.addEventListener("keydown", clearOnEscape);
		return () => window.removeEventListener("keydown", clearOnEscape);
	}, [hasSelection]);

	const speakerMappings = useMemo(() => ({ ...namesInLines(segments), ...given }), [segments, given]);
	const knownSpeakers = useMemo(() => {
		const byLetters = new Map<string, string>();
		for (const line of segments) {
			const name = shownName(line, speakerMappings);
			if (name && !byLetters.has(name.toLowerCase())) byLetters.set(name.toLowerCase(), name);
		}
		return Array.from(byLetters.values(), (display_name) => ({ display_name, email: null }));
	}, [segments, speakerMappings]);

	const persist = async (edited: TranscriptSegment[]) => persistSegments(edited, segments);
	const isSelected = ({ id }: TranscriptSegment) => selectedSegmentIds.has(id);

	const handleMapSpeaker = async (speaker: string, displayName: string) => {
		const { [speaker]: before = "" } = speakerMappings;
		const call = (name: string) => setSpeakerMappings((names) => ({ ...names, [speaker]: name }));
		call(displayName);
		const saved = await settle(bridge.setSpeakerMapping(noteId, speaker, displayName));
		if (!saved.success) {
			call(before);
			throw new Error(saved.error);
		}
		if (isRecording) return onLiveSpeakerLock?.(speaker, displayName);
		const lock = (line: TranscriptSegment) => lockTranscriptSpeaker(line, named(displayName));
		const isMeant = (line: TranscriptSegment) =>
			line.speaker === speaker && !hasOwnName(line, speakerMappings);
		await persist(segments.map((line) => (isMeant(line) ? lock(line) : line)));
	};

	return {
		speakerMappings,
		setSpeakerMappings,
		knownSpeakers,
		handleMapSpeaker,
		handleConfirmSuggestion: handleMapSpeaker,
		handleDismissSuggestion: (speaker) => {
			const dismiss = (line: TranscriptSegment) => applyTranscriptSpeakerPatch(line, noSuggestion);
			return persist(segments.map((line) => (line.speaker === speaker ? dismiss(line) : line)));
		},
		selectedSegmentIds,
		handleToggleSelect: (id) =>
			select((before) => {
				const toggled = new Map(before);
				const text = segments.find((line) => line.id === id)?.text;
				if (before.has(id) && before.get(id) === text) toggled.delete(id);
				else toggled.set(id, text);
				return toggled;
			}),
		handleClearSelection: () => select(noLines),
		handleBulkAssignName: async (displayName) => {
			if (!hasSelection) return;
			const lock = (line: TranscriptSegment) => lockTranscriptSpeaker(line, named(displayName));
			await persist(segments.map((line) => (isSelected(line) ? lock(line) : line)));
			select(noLines);
		},
		handleDeleteSelected: async () => {
			const kept = segments.filter((line) => !isSelected(line));
			if (kept.length === segments.length) return;
			await persist(kept);
			select(noLines);
		},
	};
}
