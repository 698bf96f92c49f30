import "#renderer/ui/card.css";
import "./noteInspector.css";
import { Coffee } from "lucide-react";
import { type ReactNode, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useWorkspaceName } from "#renderer/notes/workspaces/useWorkspaceManagement.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import { useRecordingTime } from "#renderer/ui/useRecordingTime.ts";
import type { NoteBrew, NoteItem, TranscriptionItem } from "#types/store.ts";
import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { formatClock } from "#utils/lib/formatClock.ts";
import { plainNoteText } from "#utils/notes/plainNoteText.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";

interface NoteInspectorProps {
	note: NoteItem;
	recordings: readonly TranscriptionItem[];
	latest: NoteBrew | undefined;
	/** The note has changed since then. */
	isStale: boolean;
}
/** Facts about the open note, beside it. */
export function NoteInspector({ note, recordings, latest, isStale }: NoteInspectorProps) {
	const { t } = useTranslation();
	const timeOf = useRecordingTime();
	const workspace = useWorkspaceName(note.folder_id);
	const { transcript } = note;
	const speakers = useMemo(() => countSpeakers(transcript), [transcript]);
	const seconds = recordings.reduce((sum, { audio_duration_ms: ms }) => sum + (ms ?? 0), 0) / 1000;
	const engine = recordings.map(({ model, provider }) => model || provider).find(Boolean);
	const isSummarized = note.auto_generate_brews === 1;
	return (
		<aside className="inspector scroll" aria-label={t("notes.inspector.properties")}>
			<section>
				<h2>{t("notes.inspector.summary")}</h2>
				<LatestSummary latest={latest} isStale={isStale} />
			</section>
			{(recordings.length > 0 || speakers > 1) && (
				<section>
					<h2>{t("notes.inspector.recording")}</h2>
					<dl>
						{recordings.length > 0 && (
							<InspectorRow label={t("notes.recordings.sectionTitle")}>{recordings.length}</InspectorRow>
						)}
						{seconds > 0 && (
							<InspectorRow label={t("notes.inspector.length")}>
								{formatClock(Math.round(seconds))}
							</InspectorRow>
						)}
						{speakers > 0 && <InspectorRow label={t("notes.inspector.speakers")}>{speakers}</InspectorRow>}
						<InspectorRow label={t("notes.inspector.engine")}>{engine}</InspectorRow>
					</dl>
				</section>
			)}
			<section>
				<h2>{t("notes.inspector.properties")}</h2>
				<dl>
					<InspectorRow label={t("notes.workspaces.title")}>{workspace}</InspectorRow>
					<InspectorRow label={t("notes.brews.autoGenerate")} isStrong={isSummarized}>
						{t(isSummarized ? "notes.inspector.on" : "notes.inspector.off")}
					</InspectorRow>
					<InspectorRow label={t("notes.inspector.updated")}>{timeOf(note.updated_at)}</InspectorRow>
				</dl>
			</section>
		</aside>
	);
}

function LatestSummary({ latest, isStale }: Pick<NoteInspectorProps, "latest" | "isStale">) {
	const { t } = useTranslation();
	const timeOf = useRecordingTime();
	if (!latest) return <p className="none">{t("notes.brews.empty")}</p>;
	return (
		<div className="card gap-1.5">
			<b className="cluster gap-1.5 font-semibold">
				<Icon of={Coffee} size="sm" className="text-primary" />
				<span className="truncate">{latest.action_name || t("notes.brews.chipUntitled")}</span>
				{isStale && (
					<span className="ms-auto" title={t("notes.editor.staleIndicator")}>
						<Badge tone="warning">{t("notes.inspector.stale")}</Badge>
					</span>
				)}
			</b>
			<p className="words">
				{plainNoteText(stripBrewChipsFromContent(latest.content)).replace(/\n{2,}/g, "\n")}
			</p>
			<span className="num text-muted">{timeOf(latest.created_at)}</span>
		</div>
	);
}

interface InspectorRowProps {
	label: string;
	/** Nothing is a dash. */
	children?: ReactNode;
	isStrong?: boolean;
}
function InspectorRow({ label, children, isStrong }: InspectorRowProps) {
	const value = children || "—";
	return (
		<div>
			<dt>{label}</dt>
			<dd
				className={classes("num truncate", isStrong && "font-semibold text-primary")}
				title={typeof value === "string" ? value : undefined}
			>
				{value}
			</dd>
		</div>
	);
}

function countSpeakers(transcript: string | null): number {
	const names = existingSegmentsFromNoteTranscript(transcript).map(({ speakerName, speaker }) =>
		(speakerName ?? speaker)?.toLowerCase(),
	);
	return new Set(names.filter(Boolean)).size;
}
