/*
 * Shows a small bar on which speaker recognition can be switched on or off and the number of other
 * people set. What it shows comes from useSessionSpeakers, and its toggle and buttons write back
 * through the same hook, so the bar keeps no copy of the count. Only its being closed is its own
 * state, and that lasts until the component is mounted anew.
 */
import { Minus, Plus, Users, X } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useSessionSpeakers } from "#renderer/meetings/useSessionSpeakers.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Toggle } from "#renderer/ui/Toggle.tsx";
import type { NoteItem } from "#types/store.ts";

/**
 * Counted without the user: "+" is disabled once expectedCount is 8.
 */
const MOST_OTHERS = 7;
/** All have the room of the longest: else the first press of "+" moves another button under the pointer. */
const STATES = ["defaultingHint", "identifying", "notLabeled"] as const;

interface SpeakerPillProps {
	note: Pick<NoteItem, "id" | "diarization_enabled" | "expected_speaker_count">;
	hasAttendees: boolean;
}
/** Whether a recording tells its speakers apart, and how many there are. */
export function SpeakerPill({ note, hasAttendees }: SpeakerPillProps) {
	const { t } = useTranslation();
	const [isClosed, setIsClosed] = useState(false);
	const speakers = useSessionSpeakers(note);
	const { enabled, expectedCount, setSessionExpectedCount } = speakers;
	if (isClosed) return null;
	// The stored count includes the user, the shown one doesn't. With expectedCount 3 the bar says
	// 2, and "+" stores 4. At expectedCount 1 nobody else is left and "-" is disabled, so the
	// buttons don't go below the user alone.
	const others = expectedCount - 1;
	// One other person counts as a guess as long as no attendees speak for it and the user hasn't
	// chosen the number. Choosing 1 by hand therefore ends the hint, although the number is the
	// same.
	const isGuess = others === 1 && !hasAttendees && !speakers.isCountChosen;
	const state = enabled ? (isGuess ? "defaultingHint" : "identifying") : "notLabeled";
	return (
		<div className="mx-auto flex max-w-full flex-wrap items-center gap-1.5 rounded-lg bg-raised py-1.5 ps-3.5 pe-1.5 shadow-md">
			<Icon of={Users} className={classes(enabled ? "text-primary" : "text-muted")} />
			<b className="grid">
				{STATES.map((name) => (
					<span
						key={name}
						className={classes("[grid-area:1/1] first-letter:uppercase", name !== state && "invisible")}
					>
						{t(`notes.speaker.pill.${name}`)}
					</span>
				))}
			</b>
			{enabled && (
				<>
					<span className="muted">
						{others === 0
							? t("notes.speaker.pill.justYou")
							: t("notes.speaker.pill.othersInCall", { count: others })}
					</span>
					<span className="cluster num gap-0">
						<IconButton
							icon={Minus}
							label={t("notes.speaker.pill.decAria")}
							disabled={others === 0}
							onClick={() => setSessionExpectedCount(expectedCount - 1)}
						/>
						<span aria-live="polite">{others}</span>
						<IconButton
							icon={Plus}
							label={t("notes.speaker.pill.incAria")}
							disabled={others >= MOST_OTHERS}
							onClick={() => setSessionExpectedCount(expectedCount + 1)}
						/>
					</span>
				</>
			)}
			<Toggle
				checked={enabled}
				onChange={speakers.setSessionDiarizationEnabled}
				aria-label={t("notes.speaker.pill.identifying")}
			/>
			<IconButton icon={X} label={t("common.close")} onClick={() => setIsClosed(true)} />
		</div>
	);
}
