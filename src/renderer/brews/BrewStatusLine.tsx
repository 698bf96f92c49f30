import { Check, Coffee } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Progress, Spinner } from "#renderer/ui/Marks.tsx";
import { type ActiveBrew, brewFraction } from "#utils/brews/run/brewRuns.ts";
import { useActiveBrewForNote, useBrewRun } from "./brews.ts";

const FADE_MS = 300;

/** How far the note's summary is, and for a moment that it is there. */
export function BrewStatusLine({ noteId }: { noteId: number }) {
	const { t } = useTranslation();
	const active = useActiveBrewForNote(noteId);
	const isDone = useBrewRun(noteId).status === "success";
	const current = active ?? (isDone ? "done" : null);
	const [shown, show] = useState<ActiveBrew | "done" | null>(current);
	if (current && current !== shown) show(current);
	useEffect(() => {
		if (current) return;
		const timer = setTimeout(() => show(null), FADE_MS);
		return () => clearTimeout(timer);
	}, [current]);
	if (!shown) return null;
	const className = classes("brew-status", !current && "opacity-0", shown === "done" && "text-success!");
	if (shown === "done") {
		return (
			<div className={className} role="status">
				<span className="cluster gap-1.5">
					<Icon of={Check} size="sm" />
					{t("notes.veskTasks.done")}
				</span>
			</div>
		);
	}
	const { status, actionName, chunkIndex: part = 1, chunkTotal: total = 0 } = shown;
	const isRunning = status === "processing";
	const running = actionName
		? t("notes.editor.brewStatus.running", { action: actionName })
		: t("notes.editor.brewStatus.runningPlain");
	const text = isRunning ? running : t("notes.editor.brewStatus.queued");
	const done = brewFraction(shown);
	return (
		<div className={className} role="status">
			<span className="cluster gap-1.5">
				{isRunning ? <Spinner /> : <Icon of={Coffee} size="sm" />}
				{text}
				{isRunning && total > 1 && (
					<span className="num muted">{t("notes.veskTasks.chunkProgress", { current: part, total })}</span>
				)}
			</span>
			{isRunning && <Progress label={text} percent={done === null ? null : done * 100} />}
		</div>
	);
}
