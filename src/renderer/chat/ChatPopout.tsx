/*
 * Shows the chat in a window of its own and takes over what the main window hands to it. On mount,
 * and again at each notice from the main process, the page fetches a waiting chat and a request to
 * open the live transcript, and passes both down to the chat view. The view in turn lends its way
 * back to the buttons at the end of the header.
 */
import "#renderer/windows/frame.css";
import { PictureInPicture, Pin, PinOff, X } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Tooltips } from "#renderer/ui/Tooltip.tsx";
import { WindowControls } from "#renderer/windows/WindowControls.tsx";
import type { ChatHandoff } from "#types/chat.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { ChatView } from "./ChatView.tsx";
import { focusChatInput } from "./composer/focusChatInput.ts";
import { receiveChat } from "./composer/question.ts";

/** The chat beside other programs. */
export default function ChatPopout() {
	const [handoff, setHandoff] = useState<(ChatHandoff & { nonce: number }) | null>(null);
	const [liveOpenRequest, setLiveOpenRequest] = useState(0);
	useEffect(() => {
		// What was asked for while this page was loading waits in the main process.
		const takeHandoff = () =>
			inBackground(logger, "Taking over a chat", async () => {
				// The notice only says that something waits; the chat itself is fetched here. If
				// nothing comes, the present chat stays.
				const handed = receiveChat(await bridge.chatPopoutConsumeHandoff());
				// The time makes each handoff a new one, even when the same conversation is handed
				// over twice.
				if (handed) setHandoff({ ...handed, nonce: Date.now() });
			});
		const takeLiveOpen = () =>
			inBackground(logger, "Opening the live transcript", async () => {
				// The value only has to differ from the last one, as a new number is what opens
				// the transcript.
				if (await bridge.chatPopoutConsumeLiveOpen()) setLiveOpenRequest(Date.now());
			});
		takeHandoff();
		takeLiveOpen();
		return joinStops([
			bridge.onChatPopoutHandoffPending(takeHandoff),
			bridge.onChatPopoutLiveOpenPending(takeLiveOpen),
		]);
	}, []);
	useEffect(() => {
		const focus = () => {
			// `document.body` is what the browser names when nothing has the focus. Anything else
			// is left alone, so coming back to the window doesn't pull the keyboard out of a field
			// in use.
			if (!document.activeElement || document.activeElement === document.body) focusChatInput();
		};
		focus();
		addEventListener("focus", focus);
		return () => removeEventListener("focus", focus);
	}, []);
	// `giveBack` comes from the view, because the conversation, its scope and the draft are known
	// there and not here. The callback stays the same between renders.
	const actions = useCallback((giveBack: () => void) => <PopoutActions onBack={giveBack} />, []);
	return (
		<Tooltips>
			<ChatView compact headerActions={actions} handoff={handoff} liveOpenRequest={liveOpenRequest} />
		</Tooltips>
	);
}

function PopoutActions({ onBack }: { onBack: () => void }) {
	const { t } = useTranslation();
	const { useMacTitleBarLayout } = usePlatformCapabilities().capabilities.ui;
	const [isPinned, setIsPinned] = useState(true);
	useEffect(() => {
		bridge.chatPopoutGetState().then(
			({ pinned }) => setIsPinned(pinned),
			() => {}, // a new window is pinned
		);
	}, []);
	const pin = () =>
		inBackground(logger, "Keeping the chat on top", async () => {
			// The button shows the state that is answered, not the one that was asked for.
			const { pinned } = await bridge.chatPopoutSetPinned(!isPinned);
			setIsPinned(pinned);
		});
	return (
		<>
			<IconButton
				icon={isPinned ? Pin : PinOff}
				label={t(isPinned ? "chat.popout.unpin" : "chat.popout.pin")}
				aria-pressed={isPinned}
				onClick={pin}
			/>
			<IconButton icon={PictureInPicture} label={t("chat.popout.backToApp")} onClick={onBack} />
			{useMacTitleBarLayout ? (
				<IconButton icon={X} label={t("chat.popout.close")} onClick={() => void bridge.windowClose()} />
			) : (
				<WindowControls showMaximize={false} />
			)}
		</>
	);
}
