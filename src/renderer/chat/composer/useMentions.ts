import { type KeyboardEvent, useEffect, useEffectEvent, useId, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { ChatAttachment } from "#types/chat.ts";
import { buildMentionOptions, findMentionAtCaret } from "./mention.ts";
import { useNoteCandidates } from "./noteCandidates.ts";

interface MentionsNeeds {
	isEnabled: boolean;
	text: string;
	caret: number;
	onPick: (option: ChatAttachment) => void;
}
/** The list that opens at an "@", and the keys that it takes from the field. */
export function useMentions({ isEnabled, text, caret, onPick }: MentionsNeeds) {
	const { t } = useTranslation();
	const id = useId();
	const mention = isEnabled ? findMentionAtCaret(text, caret) : null;
	const [dismissedStart, setDismissedStart] = useState<number | null>(null);
	const [active, setActive] = useState({ list: "", index: 0 });
	const isOpen = mention !== null && mention.start !== dismissedStart;
	const query = isOpen ? mention.query : "";
	const { notes, isLate } = useNoteCandidates(isOpen, query);
	const untitled = t("chat.harness.attach.untitled");
	const options = useMemo(
		() => (isOpen ? buildMentionOptions(notes, untitled) : []),
		[isOpen, notes, untitled],
	);
	if (!mention && dismissedStart !== null) setDismissedStart(null);
	const list = isOpen ? `${mention.start}:${query}` : "";
	const activeIndex = active.list === list ? active.index : 0;
	const setActiveIndex = (index: number) => setActive({ list, index });
	/** The list for which Enter was pressed while it still showed what fewer letters had found. */
	const awaited = useRef("");
	const pickAwaited = useEffectEvent(() => {
		if (awaited.current === list && options[0]) onPick(options[0]);
		awaited.current = "";
	});
	useEffect(() => {
		if (!isLate) pickAwaited();
	}, [list, isLate]);

	/** Answers whether the key was the list's. */
	const onKeyDown = (event: KeyboardEvent): boolean => {
		if (!isOpen) return false;
		if (event.key === "Escape") setDismissedStart(mention.start);
		else if (options.length === 0) return false;
		else if (event.key === "ArrowDown") setActiveIndex((activeIndex + 1) % options.length);
		else if (event.key === "ArrowUp") setActiveIndex((activeIndex + options.length - 1) % options.length);
		else if (event.key === "Tab" || event.key === "Enter") {
			if (isLate) awaited.current = list;
			else onPick(options[Math.min(activeIndex, options.length - 1)]!);
		} else return false;
		event.preventDefault();
		event.stopPropagation();
		return true;
	};
	return { id, mention, notes, options, activeIndex, setActiveIndex, onKeyDown };
}
