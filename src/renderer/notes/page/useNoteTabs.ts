import { useEffect, useEffectEvent, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { useBrewRun } from "#renderer/brews/brews.ts";
import type { NoteItem } from "#types/store.ts";
import { firstTab, type NoteEditorTab, noteTabs, shownTab, type TabFacts } from "./noteTabs.ts";

/** The caret stands in the title or in the text. */
const isWriting = () =>
	document.activeElement instanceof HTMLElement && document.activeElement.isContentEditable;

/**
 * Which page of a note is seen. It turns by itself to what has just been said, but never under the hands of somebody who
 * writes, and not while nobody looks: then `hasNews` marks the tab.
 */
export function useNoteTabs(note: NoteItem, facts: TabFacts) {
	const { id: noteId } = note;
	const { isCapturing } = facts;
	const [chosen, setChosen] = useState(() => firstTab(note));
	const [hasNews, setHasNews] = useState(false);
	const tabs = noteTabs(facts);
	const tab = shownTab(chosen, tabs);
	const choose = (next: NoteEditorTab) => {
		setChosen(next);
		if (next === "recordings" || tab === "recordings") setHasNews(false);
	};
	const turnToDictation = useEffectEvent(() => {
		if (tab === "recordings") return;
		if (isWriting() || !document.hasFocus()) setHasNews(true);
		else choose("recordings");
	});
	const isSummarized = useBrewRun(noteId).status === "success";
	const turnToSummary = useEffectEvent(() => {
		if (!isWriting() && document.hasFocus()) choose("brews"); // else the tab says that there is one
	});
	useEffect(() => {
		if (!isSummarized) return;
		const frame = requestAnimationFrame(() => turnToSummary());
		return () => cancelAnimationFrame(frame);
	}, [isSummarized]);
	useEffect(() => {
		if (!isCapturing) return;
		const frame = requestAnimationFrame(() => !isWriting() && setChosen("transcript"));
		return () => cancelAnimationFrame(frame);
	}, [isCapturing]);
	useEffect(
		() =>
			bridge.onDictationSpeakerComplete((dictated) => {
				if (dictated.noteId === noteId) turnToDictation();
			}),
		[noteId],
	);
	/** For whoever begins to write: the page stays, whatever joins the tabs. */
	const stay = () => setChosen(tab);
	return { tabs, tab, choose, stay, hasNews: hasNews && tab !== "recordings" };
}
