import "./live.css";
import { ChevronDown, ChevronUp } from "lucide-react";
import { useTranslation } from "react-i18next";
import { LiveSourceIcon } from "#renderer/meetings/LiveSourceIcon.tsx";
import { isBeingRecorded } from "#renderer/meetings/useLiveCall.ts";
import { useLiveCallStatusLine } from "#renderer/meetings/useLiveCallStatusLine.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Dot } from "#renderer/ui/Marks.tsx";
import type { LiveCallSnapshot } from "#types/liveCall.ts";
import { useCallClock } from "./useCallClock.ts";

interface LiveTranscriptStripProps {
	snapshot: LiveCallSnapshot;
	expanded: boolean;
	onToggle: () => void;
}
/** Stands for the transcript where there is no room for it. */
export function LiveTranscriptStrip({ snapshot, expanded, onToggle }: LiveTranscriptStripProps) {
	const { t } = useTranslation();
	const { meta, segments } = snapshot;
	const { now, elapsed } = useCallClock(meta);
	const status = useLiveCallStatusLine(meta, now);
	const last = segments.at(-1);
	if (!meta.sessionId) return null;
	return (
		<button
			type="button"
			className="live-strip"
			aria-expanded={expanded}
			aria-label={t(expanded ? "chat.live.panel.collapse" : "chat.live.panel.expand")}
			onClick={onToggle}
		>
			<Dot tone={isBeingRecorded(meta) ? "recording" : "plain"} />
			<span className="num">{elapsed}</span>
			{last ? (
				<>
					<LiveSourceIcon source={last.source} className="text-muted" />
					<span dir="auto" className="grow truncate said">
						{last.text}
					</span>
				</>
			) : (
				<span className="grow truncate muted">{status}</span>
			)}
			<Icon of={expanded ? ChevronUp : ChevronDown} size="sm" />
		</button>
	);
}
