import { useTranslation } from "react-i18next";
import { isBeingRecorded } from "#renderer/meetings/useLiveCall.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Dot } from "#renderer/ui/Marks.tsx";
import type { LiveCallMeta } from "#types/liveCall.ts";
import { useCallClock } from "./useCallClock.ts";

interface LiveCallNoticeProps {
	meta: LiveCallMeta;
	noteTitle: string | null;
	onAsk: () => void;
	/** The call is attached already. */
	asked: boolean;
}
export function LiveCallNotice(props: LiveCallNoticeProps) {
	return isBeingRecorded(props.meta) ? <RunningCallNotice {...props} /> : null;
}

function RunningCallNotice({ meta, noteTitle, onAsk, asked }: LiveCallNoticeProps) {
	const { t } = useTranslation();
	const { elapsed } = useCallClock(meta);
	return (
		<div className="banner banner-quiet" role="status">
			<Dot tone="recording" />
			<span className="grow num">
				{[t("chat.live.notice.title"), noteTitle].filter(Boolean).join(" · ")}{" "}
				<span className="whitespace-nowrap" aria-hidden="true">
					· {elapsed}
				</span>
			</span>
			{!asked && (
				<Button size="sm" onClick={onAsk}>
					{t("chat.live.notice.ask")}
				</Button>
			)}
		</div>
	);
}
