/*
 * Joins a running call to one chat: it follows the call, decides how its transcript is shown and
 * keeps the chat's attachments in step. The attachments belong to the caller and change only
 * through setAttachments, while visibility, expansion and the focused moment are state held here.
 * News of the call arrives through useLiveCall; effects then settle or add the live attachment,
 * and state set during rendering opens the transcript.
 */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useLiveCall } from "#renderer/meetings/useLiveCall.ts";
import type { ChatAttachment } from "#types/chat.ts";
import {
	addAttachment,
	attachmentKey,
	makeLiveAttachment,
	settleLiveAttachments,
} from "#utils/chat/attachments.ts";
import { formatClock } from "#utils/lib/formatClock.ts";
import {
	clampLivePanelWidth,
	LIVE_PANEL_WIDTHS,
	livePanelStorageKey,
	resolveLivePanelLayout,
} from "./livePanel.ts";
import { useLiveCallNoteTitle } from "./useLiveCallNoteTitle.ts";
import { useStoredValue } from "./useStoredValue.ts";

/** A moment of the call to be shown; the same one again has another nonce. */
export interface CallTimeFocus {
	seconds: number;
	nonce: number;
}
interface LiveChatNeeds {
	isCompact: boolean;
	/** Nothing has been asked yet. */
	isFresh: boolean;
	attachments: readonly ChatAttachment[];
	setAttachments: (attachments: ChatAttachment[]) => void;
	putDraft: (text: string) => void;
	/** A new number asks for the transcript. */
	openRequest: number;
	/**
	 * Measured for the layout, and only if isCompact.
	 */
	screen: RefObject<HTMLElement | null>;
}
/** The running call beside the chat: its transcript, and questions about it. */
export function useLiveChat(needs: LiveChatNeeds) {
	const { isCompact, isFresh, attachments, setAttachments, putDraft, openRequest } = needs;
	const { t } = useTranslation();
	const [isVisible, setIsVisible] = useState(false);
	const [isExpanded, setIsExpanded] = useState(false);
	const [focus, setFocus] = useState<CallTimeFocus>();
	const [storedWidth, storeWidth] = useStoredValue(livePanelStorageKey("width", isCompact));
	const [wasVisible, storeVisible] = useStoredValue(livePanelStorageKey("visible", isCompact));
	const isAttached = attachments.some(({ part }) => part === "live");
	// Hiding the transcript doesn't end the watching as long as the call is attached.
	const call = useLiveCall({ watch: isVisible || isAttached });
	const meta = call?.meta;
	const noteTitle = useLiveCallNoteTitle(meta);

	const attach = (more: Pick<ChatAttachment, "isUnasked"> = {}) => {
		// A live attachment is made from the id of a note, so a call without one can't be
		// attached, nor one that is over.
		if (!meta?.active || meta.noteId === null) return;
		const live = makeLiveAttachment(meta.noteId, noteTitle ?? t("chat.live.panel.title"));
		setAttachments(addAttachment(attachments, { ...live, ...more }));
	};
	const ask = () => attach();
	const show = () => {
		setIsVisible(true);
		setIsExpanded(true);
	};

	// Reads the newest attachments without making them a dependency, so a change of the list alone
	// doesn't start the effect below.
	const settle = useEffectEvent(() => {
		const settled = settleLiveAttachments(attachments, meta ?? null);
		// Compared by key and place, so the caller's list is set only if an entry has changed. The
		// lengths come first, which makes the lookup by place valid.
		const isSame =
			settled.length === attachments.length &&
			settled.every((one, place) => attachmentKey(one) === attachmentKey(attachments[place]!));
		if (!isSame) setAttachments(settled);
	});
	useEffect(() => {
		if (isAttached && meta) settle();
	}, [isAttached, meta]);

	const runningId = meta?.active ? meta.sessionId : null;
	const [seenId, setSeenId] = useState<string | null>(null);
	// React lets a component set its own state while rendering and renders again at once; noting
	// the id ends the loop. Only toggle stores the wish that is read here, so a transcript opened
	// by show isn't remembered.
	if (runningId && runningId !== seenId) {
		setSeenId(runningId);
		if (wasVisible === "true") setIsVisible(true);
	}
	/** Whoever takes it off again isn't overruled during the same call. */
	const attachedId = useRef<string | null>(null);
	const attachItself = useEffectEvent(() => {
		if (attachedId.current === runningId) return;
		// Noted even if the call is attached already, so that an attachment made by hand isn't
		// followed by an unasked one once it is removed.
		attachedId.current = runningId;
		if (!isAttached) attach({ isUnasked: true });
	});
	// Undefined means that the title is still on its way. Null is enough to go on, as attach then
	// takes the general title.
	const canAttachItself = isCompact && isFresh && noteTitle !== undefined;
	useEffect(() => {
		if (canAttachItself && runningId) attachItself();
	}, [canAttachItself, runningId]);

	/** A request that comes before the first word of the call waits for it. */
	const [doneRequest, setDoneRequest] = useState(0);
	// A request is used up even if the call turns out to be over, so it can't open a later one.
	// The first value, 0, asks for nothing.
	if (meta && openRequest !== doneRequest) {
		setDoneRequest(openRequest);
		if (meta.active) show();
	}

	return {
		call,
		noteTitle: noteTitle ?? null,
		isAttached,
		isVisible,
		isExpanded,
		toggleExpanded: () => setIsExpanded(!isExpanded),
		/** In a narrow window it lies over the answers. */
		collapse: () => setIsExpanded(false),
		width: storedWidth === null ? LIVE_PANEL_WIDTHS.first : clampLivePanelWidth(storedWidth),
		setWidth: (width: number) => storeWidth(String(width)),
		layout: resolveLivePanelLayout(isCompact, useWidth(needs.screen, isCompact)),
		focus,
		ask,
		askAboutLine: (seconds: number, text: string) => {
			ask();
			setIsExpanded(false);
			putDraft(t("chat.live.line.askQuote", { time: formatClock(seconds), text }));
		},
		openCallTime: (seconds: number) => {
			show();
			setFocus({ seconds, nonce: Date.now() });
		},
		// All steps go by the isVisible of this render: hiding also folds the strip and stores
		// "false", showing stores "true" and leaves isExpanded alone.
		toggle: () => {
			setIsVisible(!isVisible);
			if (isVisible) setIsExpanded(false);
			storeVisible(String(!isVisible));
		},
	};
}

/**
 * Null until the observer first reports, which gives a strip in a compact window. Elsewhere
 * nothing is observed, as the layout is a column at any width.
 */
function useWidth(element: RefObject<HTMLElement | null>, isMeasured: boolean): number | null {
	const [width, setWidth] = useState<number | null>(null);
	useEffect(() => {
		if (!isMeasured || !element.current) return;
		// With its border, as the window is measured that is made wide enough
		const observer = new ResizeObserver(([entry]) => setWidth(entry?.borderBoxSize[0]?.inlineSize ?? null));
		// The box has to match the size that is read above; by default only changes of the content
		// box are reported.
		observer.observe(element.current, { box: "border-box" });
		return () => observer.disconnect();
	}, [element, isMeasured]);
	return width;
}
