/*
 * Lists what an answer rests on as numbered buttons. The numbers follow the order of both arrays,
 * which has to be the one that linkSources numbers by: with two notes, the first moment is 2 + 0 +
 * 1 = 3.
 */
import { useTranslation } from "react-i18next";
import type { Message } from "#renderer/chat/agent/chatMessage.ts";
import { LiveSourceIcon } from "#renderer/meetings/LiveSourceIcon.tsx";
import { formatClock } from "#utils/lib/formatClock.ts";

/**
 * Both lists may be absent from a message, so the caller has to pass empty ones instead.
 */
interface MessageSourcesProps extends Required<Pick<Message, "sources" | "callSources">> {
	onOpenNote: (noteId: number, isSpoken?: boolean) => void;
	/** Only while the call that they are from is there to be shown. */
	onCallTime?: (seconds: number) => void;
}
/** The notes first, then the moments of a call, numbered as in the text. */
export function MessageSources({ sources, callSources, onOpenNote, onCallTime }: MessageSourcesProps) {
	// Without onCallTime the moments can still be read, but their buttons are disabled. Two
	// moments must not share a second, as seconds is their key.
	const { t } = useTranslation();
	return (
		<div className="sources">
			<h3>{t("chat.harness.sources")}</h3>
			{sources.map(({ id, title, isSpoken }, place) => (
				<button key={id} type="button" onClick={() => onOpenNote(id, isSpoken)}>
					<span className="cite">{place + 1}</span>
					<span className="truncate">{title || `#${id}`}</span>
				</button>
			))}
			{callSources.map(({ seconds, speaker, text }, place) => (
				<button
					key={seconds}
					type="button"
					disabled={!onCallTime}
					title={onCallTime && t("chat.live.sources.show")}
					onClick={() => onCallTime?.(seconds)}
				>
					<span className="cite">{sources.length + place + 1}</span>
					<span className="num">{formatClock(seconds)}</span>
					{speaker && <LiveSourceIcon source={speaker === "you" ? "mic" : "system"} />}
					{text && (
						<em className="line-clamp-2" title={text}>
							“{text}”
						</em>
					)}
				</button>
			))}
		</div>
	);
}
