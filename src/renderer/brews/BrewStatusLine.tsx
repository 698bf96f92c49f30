/*
 * Tells how far a note's summary is, then that it is done, and fades out. What is current comes
 * from the hooks; a copy of it in local state outlives it by the fade time, so that the words are
 * still there while the line turns transparent.
 */
import { Check, Coffee } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import type { ActiveBrew } from "#utils/brews/run/brewRuns.ts";
import { useActiveBrewForNote, useBrewRun } from "./brews.ts";

const FADE_MS = 300;

/** How far the note's summary is, and for a moment that it is there. */
export function BrewStatusLine({ noteId }: { noteId: number }) {
	const { t } = useTranslation();
	const active = useActiveBrewForNote(noteId);
	const isDone = useBrewRun(noteId).status === "success";
	// A run that is under way goes before the success of an earlier one.
	const current = active ?? (isDone ? "done" : null);
	const [shown, show] = useState<ActiveBrew | "done" | null>(current);
	// Set while rendering, so React renders again before anything outdated is painted. The
	// comparison is by identity: it ends the repetition only if the hook gives the same object
	// until something changes.
	if (current && current !== shown) show(current);
	// The timer starts when nothing is current any more; a state that comes within the 300 ms
	// clears it.
	useEffect(() => {
		if (current) return;
		const timer = setTimeout(() => show(null), FADE_MS);
		return () => clearTimeout(timer);
	}, [current]);
	if (!shown) return null;
	const say = (): string => {
		if (shown === "done") return t("notes.veskTasks.done");
		// Here current is the number of the part and hides the outer variable. Part 2 of 5 adds
		// the progress to the words; a total of 1, or none, leaves it out.
		const { status, actionName: action, chunkIndex: current = 1, chunkTotal: total = 0 } = shown;
		if (status !== "processing") return t("notes.editor.brewStatus.queued");
		const running = action
			? t("notes.editor.brewStatus.running", { action })
			: t("notes.editor.brewStatus.runningPlain");
		return total > 1 ? `${running} ${t("notes.veskTasks.chunkProgress", { current, total })}` : running;
	};
	const isRunning = shown !== "done" && shown.status === "processing";
	return (
		<div
			className={classes("brew-status", !current && "opacity-0", shown === "done" && "text-success!")}
			role="status"
		>
			<span className="cluster">
				{isRunning ? <Spinner /> : <Icon of={shown === "done" ? Check : Coffee} size="sm" />}
			</span>
			<span className="whitespace-nowrap">{say()}</span>
		</div>
	);
}
