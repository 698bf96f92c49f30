import "./prose.css";
import "./transcript.css";
import { type CSSProperties, memo } from "react";
import { useTranslation } from "react-i18next";
import type { TranscriptSegment } from "#types/transcript.ts";
import { OWNER_SPEAKER_ID } from "#utils/transcript/speakerIdentity.ts";

const SPEAKER_COLOURS = 8;

/** Who said what, with the time since the first line. What only the owner has dictated reads like a text. */
export const NoteTranscript = memo(function NoteTranscript({ segments }: { segments: TranscriptSegment[] }) {
	const { t } = useTranslation();
	const others = [...new Set(segments.map(({ speaker }) => speaker))].filter((id) => id !== OWNER_SPEAKER_ID);
	const start = segments.find(({ timestamp }) => timestamp !== undefined)?.timestamp;
	const isMonologue = others.length === 0 && start === undefined;
	if (isMonologue) {
		return (
			<div className="prose wrap-anywhere select-text">
				{segments.map(({ id, text }) => (
					<p key={id}>{text}</p>
				))}
			</div>
		);
	}
	const nameOf = (segment: TranscriptSegment) => {
		if (segment.speaker === OWNER_SPEAKER_ID) return t("notes.speaker.you");
		const number = others.indexOf(segment.speaker) + 1;
		return segment.speakerName ?? t("notes.speaker.label", { n: number });
	};
	return (
		<div className="transcript wrap-anywhere select-text">
			{segments.map((segment, index) => {
				const isTurn = segment.speaker !== segments[index - 1]?.speaker;
				const place = others.indexOf(segment.speaker);
				const colour = place < 0 ? undefined : `var(--color-speaker-${(place % SPEAKER_COLOURS) + 1})`;
				return (
					<div
						key={segment.id}
						className={isTurn ? "line first" : "line"}
						style={colour ? ({ "--speaker": colour } as CSSProperties) : undefined}
					>
						<time>
							{segment.timestamp !== undefined && start !== undefined && clock(segment.timestamp - start)}
						</time>
						<div className="said">
							{isTurn && (
								<div className="who">
									<span className="speaker cursor-auto">{nameOf(segment)}</span>
								</div>
							)}
							{segment.text}
						</div>
					</div>
				);
			})}
		</div>
	);
});

const clock = (ms: number): string => {
	const seconds = Math.max(0, Math.floor(ms / 1000));
	return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
};
