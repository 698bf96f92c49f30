/*
 * Works out whether and into how many speakers a note's recording is divided, and takes changes to
 * that. A change goes three ways: into local state at once, to the running session after a short
 * pause, and into the note's row without delay.
 */
import { useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { NoteItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import {
	type MeetingSpeakerConfig,
	readMeetingSpeakerConfig,
} from "#utils/transcript/meetingSpeakerConfig.ts";

const SPEAKER_CONFIG_DEBOUNCE_MS = 150;
/**
 * It stands outside the hook, so all uses share one waiting push, and a newer choice replaces it.
 */
let push: ReturnType<typeof setTimeout> | undefined;

/** How the speakers of a note's recording are told apart. The note remembers it for the next one. */
export function useSessionSpeakers(
	note: Pick<NoteItem, "id" | "diarization_enabled" | "expected_speaker_count">,
) {
	const isWanted = useSettingsStore((state) => state.speakerDiarizationEnabled);
	/** The note's row follows a moment later. */
	const [chosen, setChosen] = useState<Partial<MeetingSpeakerConfig>>({});
	const { diarization_enabled: stored, expected_speaker_count: count } = note;
	// Later entries win: a choice made here goes before the note's row, and the row before the
	// general setting. A null in the row means that the note has no say of its own.
	const config = readMeetingSpeakerConfig({
		enabled: stored === null ? isWanted : stored === 1,
		expectedCount: count ?? undefined,
		...chosen,
	});
	const choose = (change: Partial<MeetingSpeakerConfig>) => {
		const next = readMeetingSpeakerConfig({ ...config, ...change });
		setChosen((before) => ({ ...before, ...change }));
		clearTimeout(push);
		push = setTimeout(
			() => inBackground(logger, "The speakers of a recording", bridge.setMeetingSessionSpeakerConfig(next)),
			SPEAKER_CONFIG_DEBOUNCE_MS,
		);
		// Only the changed column is written. A note whose count alone is chosen keeps its null
		// for the other and goes on following the general setting.
		const row: Parameters<typeof bridge.updateNote>[1] =
			change.enabled === undefined
				? { expected_speaker_count: next.expectedCount }
				: { diarization_enabled: next.enabled ? 1 : 0 };
		inBackground(logger, "The speakers of a note", bridge.updateNote(note.id, row));
	};
	return {
		...config,
		isCountChosen: count !== null || chosen.expectedCount !== undefined,
		setSessionDiarizationEnabled: (enabled: boolean) => choose({ enabled }),
		setSessionExpectedCount: (expectedCount: number) => choose({ expectedCount }),
	};
}
