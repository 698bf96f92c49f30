import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { useBrewRun } from "#renderer/brews/brews.ts";
import { announce } from "#renderer/ui/announce.ts";
import { panel, usePanel } from "#renderer/windows/panelStore.ts";
import { useRunningRecordings } from "#renderer/windows/runningRecordings.ts";
import type { NoteItem } from "#types/store.ts";
import { firstTab, type NoteEditorTab, noteTabs, shownTab, type TabFacts } from "./noteTabs.ts";

/**
 * The caret stands in the title or in the text, the pointer on a recording, whose buttons would go from under it, a recording
 * plays, or a dialog of this page is open, as its transcripts are.
 */
const isBusy = () =>
	document.querySelector(".recording:hover") !== null ||
	(document.activeElement instanceof HTMLElement && document.activeElement.isContentEditable) ||
	document.querySelector("[role=dialog], [role=alertdialog]") !== null ||
	[...document.querySelectorAll("audio")].some(({ paused }) => !paused);

const JOINS_AFTER_MS = 500;
/** It is stored before its words: where those follow at once, its tab takes the transcript's place in one step. */
function useFirstRecording({ isCapturing, hasRecordings }: TabFacts): boolean {
	const [hadRecordings, setHadRecordings] = useState(hasRecordings);
	useEffect(() => {
		const timer = setTimeout(() => setHadRecordings(hasRecordings), JOINS_AFTER_MS);
		return () => clearTimeout(timer);
	}, [hasRecordings]);
	return hasRecordings && (hadRecordings || !isCapturing);
}

/**
 * Which page of a note is seen. It turns by itself to what has just been said, but never under the hands of somebody who
 * writes, away from a tab that was chosen by hand, or while nobody looks: then the tab is marked.
 */
export function useNoteTabs(note: NoteItem, facts: TabFacts & { areSummariesCurrent: boolean }) {
	const { t } = useTranslation();
	const { id: noteId } = note;
	const { isCapturing, areSummariesCurrent } = facts;
	const hasRecordings = useFirstRecording(facts);
	const [{ chosen, isByHand }, setChosen] = useState({ chosen: firstTab(note), isByHand: false });
	const [hasNews, setHasNews] = useState(false);
	const isSummarized = useBrewRun(noteId).status === "success";
	const tabs = noteTabs({
		isCapturing,
		hasRecordings,
		hasSummaries: facts.hasSummaries || isSummarized, // before it is listed, too
	});
	const tab = shownTab(chosen, tabs);
	const turnTo = (next: NoteEditorTab, isWanted = false) => {
		setChosen({ chosen: next, isByHand: isWanted });
		if (next === "recordings" || tab === "recordings") setHasNews(false);
	};
	const canTurn = () => !isByHand && !isBusy() && document.hasFocus();
	const turnToDictation = useEffectEvent(() => {
		if (tab === "recordings") return;
		if (canTurn()) turnTo("recordings");
		else setHasNews(true);
	});
	const turnToSummary = useEffectEvent(() => {
		// Who speaks stays with the transcript, or the text that their words go into: the tab says that there is one
		const isSpeaking = isCapturing || useRunningRecordings.getState().length > 0;
		if (!isSpeaking && canTurn()) turnTo("brews");
	});
	const isSummaryAwaited = useRef(false);
	useEffect(() => {
		if (isSummarized) isSummaryAwaited.current = true;
		if (!isSummaryAwaited.current || !areSummariesCurrent) return; // the page would open the one before
		isSummaryAwaited.current = false;
		requestAnimationFrame(() => turnToSummary());
	}, [isSummarized, areSummariesCurrent]);
	useEffect(() => {
		if (!isCapturing) return;
		const frame = requestAnimationFrame(() => {
			if (!isBusy()) setChosen({ chosen: "transcript", isByHand: false });
		});
		return () => cancelAnimationFrame(frame);
	}, [isCapturing]);
	useEffect(
		() =>
			bridge.onDictationSpeakerComplete((dictated) => {
				if (dictated.noteId === noteId) turnToDictation();
			}),
		[noteId],
	);
	const wantedTab = usePanel(({ pageRequest }) => (pageRequest?.noteId === noteId ? pageRequest.tab : null));
	const showWanted = useEffectEvent((wanted: NoteEditorTab) => {
		panel.showSpoken(null);
		turnTo(wanted, true);
		announce(note.title || t("notes.list.untitled")); // nothing on it takes the keyboard
	});
	useEffect(() => {
		if (wantedTab) showWanted(wantedTab); // oxlint-disable-line react/set-state-in-effect -- asked for from outside
	}, [wantedTab]);
	/** For whoever begins to write: the page stays, whatever joins the tabs. */
	const stay = () => setChosen({ chosen: tab, isByHand });
	const choose = (next: NoteEditorTab) => turnTo(next, true);
	return { tabs, tab, choose, turnTo, stay, hasNews: hasNews && tab !== "recordings" };
}
