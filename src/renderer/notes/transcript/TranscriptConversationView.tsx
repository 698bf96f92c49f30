/*
 * Draws a transcript as a windowed list in which stored lines come first and live ones follow.
 * Both are joined into one array, and colors, times and the beginnings of turns are worked out
 * from that array by index, since the neighbors of a drawn row may not be drawn themselves. Stored
 * lines get a checkbox and an editable speaker label, live ones only text. Selection, seeking and
 * edits of speakers go up through the props, and nothing is kept here.
 */
import "./transcript.css";
import { type CSSProperties, type ReactNode, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { Checkbox } from "#renderer/ui/Checkbox.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { WindowedList } from "#renderer/ui/WindowedList.tsx";
import type { TranscriptSegment } from "#types/transcript.ts";
import { formatClock } from "#utils/lib/formatClock.ts";
import { elapsedSeconds, type RecordedSound } from "#utils/transcript/elapsed.ts";
import { isOwnerSpeaker } from "#utils/transcript/speakerIdentity.ts";
import {
	givenName,
	hasOwnName,
	shownName,
	speakerColors,
	speakerGroupKey,
} from "#utils/transcript/speakerLooks.ts";
import { type SpeakerEdits, SpeakerLabel } from "./SpeakerLabel.tsx";

const LINE_PX = 40;
/**
 * One shared array as the default for live and recordings. A fresh [] in each render would be a
 * new dependency and make the memos below run every time.
 */
const nothing: readonly never[] = [];
const textOf = ({ text }: TranscriptSegment) => text;

export interface TranscriptConversationViewProps extends SpeakerEdits {
	segments: readonly TranscriptSegment[];
	/** The last ones, which aren't stored yet: nothing can be done with them. */
	live?: readonly TranscriptSegment[];
	/** What people call the speakers, by speaker id. */
	speakerMappings: Readonly<Record<string, string>>;
	selectedSegmentIds: ReadonlySet<string>;
	onToggleSelect: (segmentId: string) => void;
	/** Whose sound it is. */
	recordings?: readonly RecordedSound[];
	/** When the recording began that goes on. */
	runningSince?: number;
	/** In seconds since the recording began. Without sound, times are only shown. */
	onSeekToElapsed?: (seconds: number) => void;
	/** While more is being said. */
	followsEnd?: boolean;
	startsAtEnd?: boolean;
	/** Scrolls along, below the last line. */
	end?: ReactNode;
	className?: string;
}
/** Who said what, and when. It needs a height of its own, and draws only the lines in sight. */
export function TranscriptConversationView(props: TranscriptConversationViewProps) {
	const {
		segments: stored,
		live = nothing,
		speakerMappings,
		selectedSegmentIds,
		onToggleSelect,
		onSeekToElapsed,
		recordings = nothing,
		runningSince,
	} = props;
	const { t } = useTranslation();
	const you = t("notes.speaker.you");
	// The order matters: the index in this array is compared with stored.length to tell live lines
	// from stored ones.
	const segments = useMemo(() => [...stored, ...live], [stored, live]);
	// Worked out from all segments and not per drawn row, so scrolling has no influence on a
	// speaker's color.
	const colorOf = useMemo(
		() => speakerColors(segments, speakerMappings, you),
		[segments, speakerMappings, you],
	);
	// Runs parallel to segments: elapsed[index] belongs to segments[index], so both must come from
	// the same array.
	const elapsed = useMemo(
		() => elapsedSeconds(segments, recordings, runningSince),
		[segments, recordings, runningSince],
	);
	return (
		<WindowedList
			label={t("notes.editor.transcriptBody")}
			items={segments}
			keyOf={({ id }) => id}
			rowHeight={LINE_PX}
			followsEnd={props.followsEnd}
			startsAtEnd={props.startsAtEnd}
			end={props.end}
			textOf={textOf}
			className={classes("transcript", props.className)}
		>
			{(line, index, isStop) => {
				const before = segments[index - 1];
				const keyOf = (one: TranscriptSegment) => speakerGroupKey(one, speakerMappings);
				// A turn begins at the first line and wherever the speaker's group changes. With
				// the groups A, A, B the first and third lines begin one and show a name, the
				// second doesn't. The mappings are part of the key, so naming a speaker can change
				// where turns begin.
				const isTurn = !before || keyOf(before) !== keyOf(line);
				const color = colorOf(line);
				// Only the controls of the list's current stop can be reached with Tab. Otherwise
				// each drawn line would add its own stops on the way through the page.
				const tabIndex = isStop ? 0 : -1;
				const isSelected = selectedSegmentIds.has(line.id);
				// With 5 stored and 2 live lines, the indexes 5 and 6 are live: they get no
				// checkbox, and no label that could be edited.
				const isStored = index < stored.length;
				return (
					<div
						className={classes("line", isTurn && "turn", !before && "top", isSelected && "is-selected")}
						style={color ? ({ "--speaker": `var(--color-speaker-${color})` } as CSSProperties) : undefined}
					>
						{isStored && (
							<Checkbox
								isRound
								data-row
								checked={isSelected}
								onChange={() => onToggleSelect(line.id)}
								aria-label={line.text}
								tabIndex={tabIndex}
							/>
						)}
						<Elapsed seconds={elapsed[index] ?? null} seek={onSeekToElapsed} tabIndex={tabIndex} />
						<div className="said">
							{isTurn && (
								<div className="who">
									{isStored ? (
										<SpeakerLabel
											{...props}
											line={line}
											givenName={givenName(line, speakerMappings)}
											isOwnName={hasOwnName(line, speakerMappings)}
											tabIndex={tabIndex}
										/>
									) : (
										<LiveSpeaker line={line} name={shownName(line, speakerMappings)} />
									)}
								</div>
							)}
							<span
								dir="auto"
								data-words
								className={classes(!isStored && line.timestamp === undefined && "unfinished")}
							>
								{line.text}
							</span>
						</div>
					</div>
				);
			}}
		</WindowedList>
	);
}

function LiveSpeaker({ line, name }: { line: TranscriptSegment; name: string | undefined }) {
	const { t } = useTranslation();
	// A live line may have no speaker yet, so sound from the microphone is taken for the user's.
	// An existing name goes before both "you" and "them".
	const isOwner = isOwnerSpeaker(line) || line.source === "mic";
	return <span className="speaker">{name || t(`notes.speaker.${isOwner ? "you" : "them"}`)}</span>;
}

interface ElapsedProps {
	seconds: number | null;
	seek?: (seconds: number) => void;
	tabIndex: number;
}
function Elapsed({ seconds, seek, tabIndex }: ElapsedProps) {
	const { t } = useTranslation();
	// Compared with null and not tested for truth, because 0 is a real time: that of a line at the
	// very beginning.
	if (seconds === null) return <span />;
	const shown = formatClock(seconds);
	if (!seek) return <span className="time">{shown}</span>;
	// The label replaces the button's text for screen readers, so the clock time is repeated in
	// it.
	const label = t("notes.playback.playFromHere");
	return (
		<button
			type="button"
			className="time"
			title={label}
			aria-label={`${label}: ${shown}`}
			tabIndex={tabIndex}
			onClick={() => seek(seconds)}
		>
			{shown}
		</button>
	);
}
