/*
 * Draws the notice about a running recording and sends each choice back over the bridge. useNotice
 * supplies the data, the shown state and the answer function. Dismissing, opting out and opening
 * the live call go through answer, which ends the notice, while copying talks to the bridge
 * directly and leaves the card open. Once an answer is given, all buttons are disabled.
 */
import { Captions } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Dot } from "#renderer/ui/Marks.tsx";
import { useToldPlace } from "#renderer/ui/toasts/useRoomForToasts.ts";
import { useNoteTitle } from "#renderer/windows/useNoteTitle.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { NoticeFrame } from "./NoticeCard.tsx";
import { useNotice } from "./useNotice.ts";

const source = {
	listen: bridge.onRecordingNoticeData,
	fetch: bridge.getRecordingNoticeData,
	tellReady: bridge.recordingNoticeReady,
};

/** Reminds to tell others that they are being recorded, and offers a line for it. */
export default function RecordingNoticeCard() {
	// All hooks come before the early return for missing data, because React needs the same hooks
	// in the same order on each render.
	const { t } = useTranslation();
	const { data, isShown, isAnswered, answer } = useNotice(source);
	const [isCopied, setIsCopied] = useState(false);
	const noteTitle = useNoteTitle(data?.noteId ?? null); // as it is now: the notice stays for hours
	const card = useRef<HTMLElement>(null);
	useToldPlace(card, "recording", isShown);
	if (!data) return null;
	const { systemAudioActive, consentNotice, liveCall } = data;
	// A missing consentNotice counts as no offer, which leaves out both the hint and the copy
	// button.
	const isOffered = consentNotice?.offer === true;
	const app = consentNotice?.appName;

	// Hands over a function instead of a finished call, so nothing is sent until answer runs it.
	const respond = (action: "dismiss" | "dontShowAgain" | "openLiveCall") => () =>
		answer(() => bridge.recordingNoticeRespond(action));
	const copy = async () => {
		const answered = await settle(bridge.writeClipboard(t("recordingNotice.chatMessage")));
		// After a refused copy the label and the hint stay as they were, and "copied" isn't sent,
		// so the other side hears only of copies that worked.
		if (!answered?.success) return;
		setIsCopied(true);
		// Sent for each successful copy, also a repeated one, and without holding up the changed
		// label.
		inBackground(logger, "Noting the copy", async () => bridge.recordingNoticeRespond("copied"));
	};
	const body = t(systemAudioActive ? "recordingNotice.bodyWithSystemAudio" : "recordingNotice.bodyMicOnly");
	// With the app name "Team Call" the hint says where to paste; without a name, a text that
	// mentions no app is used.
	const copiedHint = app ? t("recordingNotice.copiedPasteInto", { app }) : t("recordingNotice.copiedPaste");
	return (
		<NoticeFrame ref={card} isShown={isShown} className="notice-recording" data-full={isOffered || undefined}>
			<div className="text">
				<Dot tone="recording" />
				<div className="min-w-0">
					<b className="truncate">{[t("recordingNotice.title"), noteTitle].filter(Boolean).join(" · ")}</b>
					<p className="line-clamp-2" title={body}>
						{body}
					</p>
					{isOffered && (
						<p className="hint truncate">{isCopied ? copiedHint : t("recordingNotice.offerHint")}</p>
					)}
				</div>
			</div>
			{liveCall && (
				<Button
					size="sm"
					icon={Captions}
					className="justify-start"
					disabled={isAnswered}
					onClick={respond("openLiveCall")}
				>
					{t("recordingNotice.openLiveTranscript")}
				</Button>
			)}
			<div className="cluster gap-1">
				{isOffered && (
					<Button size="sm" disabled={isAnswered} onClick={() => void copy()}>
						{t(isCopied ? "recordingNotice.copyAgain" : "recordingNotice.copyNotice")}
					</Button>
				)}
				<span className="grow" />
				<Button size="sm" look="quiet" disabled={isAnswered} onClick={respond("dontShowAgain")}>
					{t("recordingNotice.dontShowAgain")}
				</Button>
				<Button size="sm" look="primary" disabled={isAnswered} onClick={respond("dismiss")}>
					{t("recordingNotice.dismiss")}
				</Button>
			</div>
		</NoticeFrame>
	);
}
