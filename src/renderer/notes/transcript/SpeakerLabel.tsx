/*
 * Draws who speaks a turn in one of four forms, tried in order: a plain name, "you" or "them" by
 * the line's source, a guess with buttons to accept or dismiss it, and a button that opens the
 * name picker. The first two have no controls. Edits leave through callbacks that carry the
 * speaker's id; the only state kept here is whether the picker is open.
 */
import { Check, X } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import type { TranscriptSegment } from "#types/transcript.ts";
import { isOwnerSpeaker } from "#utils/transcript/speakerIdentity.ts";
import { speakerLabelState, speakerNumber } from "#utils/transcript/speakerLooks.ts";
import { type People, SpeakerNamePicker } from "./SpeakerNamePicker.tsx";

/**
 * Edits are addressed to a speaker and not to a line, so a line without a speaker can't offer
 * them.
 */
export interface SpeakerEdits {
	people: People;
	onMapSpeaker: (speaker: string, name: string) => void;
	onConfirmSuggestion: (speaker: string, name: string) => void;
	onDismissSuggestion: (speaker: string) => void;
}
interface SpeakerLabelProps extends SpeakerEdits {
	/** The first line of a turn. */
	line: TranscriptSegment;
	/** What people call whoever speaks. */
	givenName: string | undefined;
	/** Only some lines have this name: it is changed where it was given, for selected lines. */
	isOwnName: boolean;
	tabIndex: number;
}
/** Who speaks. A press names the speaker; a guess is accepted or dismissed first. */
export function SpeakerLabel(props: SpeakerLabelProps) {
	const { line, givenName, isOwnName, tabIndex, people, ...edits } = props;
	const { t } = useTranslation();
	// Undefined until the first press, then true or false; this tells a label that never needed a
	// picker from one whose picker is closed.
	const [isOpen, setIsOpen] = useState<boolean>();
	const { speaker, suggestedName, source } = line;
	// The given name goes before the line's own, and an empty one counts as none.
	const name = givenName || line.speakerName;
	// Without a speaker there is nothing to map a new name to, and a name of its own is changed
	// elsewhere, so both are plain text.
	if (name && (!speaker || isOwnName)) {
		return (
			<span className="speaker">
				<span className="truncate">{name}</span>
			</span>
		);
	}
	if (!speaker)
		return <span className="speaker">{t(`notes.speaker.${source === "mic" ? "you" : "them"}`)}</span>;
	// Only a given name outranks the guess; the name on the line itself doesn't hide it.
	if (suggestedName && !givenName) {
		return (
			<>
				<span className="speaker italic">{suggestedName}?</span>
				<span className="guess flex">
					<IconButton
						icon={Check}
						label={t("notes.speaker.acceptSuggestion")}
						tabIndex={tabIndex}
						className="size-5!"
						onClick={() => edits.onConfirmSuggestion(speaker, suggestedName)}
					/>
					<IconButton
						icon={X}
						label={t("notes.speaker.dismissSuggestion")}
						tabIndex={tabIndex}
						className="size-5!"
						onClick={() => edits.onDismissSuggestion(speaker)}
					/>
				</span>
			</>
		);
	}
	const state = speakerLabelState(line, givenName);
	// Used only where there is no name: the owner is "you", and others get a number derived from
	// their speaker id.
	const unnamed = isOwnerSpeaker(line)
		? t("notes.speaker.you")
		: t("notes.speaker.label", { n: speakerNumber(speaker) });
	// Shared by the plain button and the picker's trigger, so the label looks the same before and
	// after the first press.
	const button = {
		type: "button",
		tabIndex,
		title: state ? t(`notes.speaker.state.${state}`) : undefined,
		className: classes(
			"speaker",
			!name && !isOwnerSpeaker(line) && "unnamed",
			state === "provisional" && "italic",
		),
		children: <span className="truncate">{name || unnamed}</span>,
	} as const;
	// A long transcript has many labels, of which hardly one is ever pressed.
	if (isOpen === undefined)
		return <button {...button} aria-haspopup="dialog" onClick={() => setIsOpen(true)} />;
	// The first press has set isOpen to true, so the picker mounts already open. Closing it sets
	// false, not undefined, so it stays mounted from then on.
	return (
		<SpeakerNamePicker
			people={people}
			onSelectName={(chosen) => edits.onMapSpeaker(speaker, chosen)}
			trigger={<button {...button} />}
			isOpen={isOpen}
			onOpenChange={setIsOpen}
		/>
	);
}
