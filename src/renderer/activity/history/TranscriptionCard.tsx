/*
 * Renders one stored dictation as a card: its time, its words or failure, and buttons for what its
 * state allows. The status and flags of `item` decide what appears. The card does not change the
 * history itself; it passes the id or the text to callbacks from its props. Its own state is
 * whether the raw transcript is open, and `RetryButton` keeps whether a retry is running.
 */
import "./history.css";
import { ClipboardPaste, Copy, FileText, FolderOpen, RotateCcw, Trash2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { getCachedCapabilities } from "#renderer/app/platform.ts";
import { BareIconButton, Button, type IconButtonProps } from "#renderer/ui/Button.tsx";
import { Checkbox } from "#renderer/ui/Checkbox.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Badge } from "#renderer/ui/Marks.tsx";
import type { ShowInFolderKey } from "#types/platform.ts";
import type { TranscriptionItem } from "#types/store.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { TranscriptionFailure } from "./TranscriptionFailure.tsx";

export interface TranscriptionCardProps {
	item: TranscriptionItem;
	onCopy: (text: string) => void;
	/** None: nothing can be pasted again. */
	onPaste?: (text: string) => void;
	onDelete: (id: number) => void;
	onShowAudioInFolder?: (id: number) => void;
	/** Settles when the recording has been transcribed again. */
	onRetryTranscription?: (id: number) => Promise<void>;
	/** At a section. */
	onOpenSettings?: (section: string) => void;
	isSelected: boolean;
	onToggleSelect: (id: number) => void;
}
/**
 * `satisfies` turns a missing platform into a type error, while `as const` keeps the keys as
 * literal types for `t`.
 */
const SHOW_IN_FOLDER = {
	macos: "controlPanel.history.showInFolder",
	windows: "controlPanel.history.showInFolderWindows",
	linux: "controlPanel.history.showInFolderLinux",
} as const satisfies Record<ShowInFolderKey, string>;

/** A dictation of the past: when, what, and what can be done with it. */
export function TranscriptionCard(props: TranscriptionCardProps) {
	const { item, onCopy, onPaste, onDelete, isSelected, onToggleSelect } = props;
	const { id, text, raw_text: rawText, status } = item;
	const { t, i18n } = useTranslation();
	const [isRawShown, setIsRawShown] = useState(false);
	const hasFailed = status === "failed";
	// Whatever is neither failed nor processing counts as having words, and only then can they be
	// copied or pasted.
	const hasWords = !hasFailed && status !== "processing";
	// Only null means that there is no raw transcript; an empty one would still get its button.
	const hasRaw = hasWords && rawText !== null;
	// The store keeps flags as numbers, and 1 alone means yes.
	const hasAudio = item.has_audio === 1;
	// A failed recording shows no mark even if it is flagged. One that is still processing gets
	// the badge, but its waiting text is not struck through.
	const isInvalid = item.is_invalid === 1 && !hasFailed;
	// The result may be an invalid date. It is checked below, so that the card leaves the time
	// empty instead of showing "Invalid Date".
	const time = parseStoreTime(item.timestamp);
	// Built once and placed in one of two spots: first in the row after a failure, else behind the
	// folder button. Without audio it is false, which React renders as nothing.
	const retry = hasAudio && <RetryButton {...props} look={hasFailed ? "quiet-danger" : "quiet"} />;
	return (
		<article className={classes("dictation", hasFailed && "has-failed", isSelected && "is-chosen")}>
			<Checkbox
				isRound
				className="pick"
				aria-label={t("notes.recordings.bulk.select")}
				checked={isSelected}
				onChange={() => onToggleSelect(id)}
			/>
			<time>
				{!Number.isNaN(time.getTime()) &&
					time.toLocaleTimeString(i18n.language, { hour: "numeric", minute: "2-digit" })}
			</time>
			<div className="min-w-0">
				{hasFailed ? (
					<TranscriptionFailure item={item} onOpenSettings={props.onOpenSettings} />
				) : (
					<p
						className={classes(
							hasWords ? "words" : "muted leading-6 italic",
							hasWords && isInvalid && "muted line-through decoration-control",
						)}
					>
						{hasWords ? text : t("notes.recordings.pending")}
					</p>
				)}
				{isInvalid && <Badge tone="warning">{t("history.item.invalid")}</Badge>}
			</div>
			<div className="actions">
				{hasFailed && retry}
				{hasRaw && (
					<Action
						icon={FileText}
						label={t("controlPanel.history.viewRawTranscript")}
						aria-pressed={isRawShown}
						onClick={() => setIsRawShown(!isRawShown)}
					/>
				)}
				{hasAudio && (
					<Action
						icon={FolderOpen}
						label={t(SHOW_IN_FOLDER[getCachedCapabilities().ui.showInFolderKey])}
						onClick={() => props.onShowAudioInFolder?.(id)}
					/>
				)}
				{!hasFailed && retry}
				{(hasRaw || hasAudio) && <span className="mx-1 h-4 w-px bg-border-strong" />}
				{hasWords && (
					<Action icon={Copy} label={t("controlPanel.history.copyText")} onClick={() => onCopy(text)} />
				)}
				{hasWords && onPaste && (
					<Action
						icon={ClipboardPaste}
						label={t("controlPanel.history.rePaste")}
						onClick={() => onPaste(text)}
					/>
				)}
				<Action icon={Trash2} label={t("controlPanel.history.deleteItem")} onClick={() => onDelete(id)} />
			</div>
			{hasRaw && isRawShown && <RawTranscript isText={rawText === text}>{rawText}</RawTranscript>}
		</article>
	);
}

/** A plain `title`: a tip of its own for each of hundreds of buttons would slow the list. */
const Action = (props: IconButtonProps) => <BareIconButton title={props.label} {...props} />;

/**
 * The card spreads all its props into the button; these are the ones it reads.
 */
type RetryButtonProps = Pick<TranscriptionCardProps, "item" | "onRetryTranscription"> &
	Pick<IconButtonProps, "look">;
function RetryButton({ item, onRetryTranscription, look }: RetryButtonProps) {
	const { t } = useTranslation();
	const [isRunning, setIsRunning] = useState(false);
	const retry = async () => {
		// Without a handler the click ends here, before the button turns busy.
		if (!onRetryTranscription) return;
		setIsRunning(true);
		// The button stays busy until the handler's promise settles; `finally` ends that after a
		// failure too.
		await onRetryTranscription(item.id).finally(() => setIsRunning(false));
	};
	const label = t("controlPanel.history.retryTranscription");
	return (
		<Button
			size="sm"
			look={look}
			className="btn-icon"
			icon={RotateCcw}
			isBusy={isRunning}
			aria-label={label}
			title={label}
			onClick={() => void retry()}
		/>
	);
}

/**
 * `isText` says that the raw words equal the text on the card. A note then explains why both look
 * the same.
 */
function RawTranscript({ isText, children }: { isText: boolean; children: ReactNode }) {
	const { t } = useTranslation();
	return (
		<section className="scroll col-start-2 -col-end-1 mt-2 mb-1 max-h-96 animate-[enter_0.2s] rounded-md bg-sunken px-3 py-2.5">
			<h4 className="muted mb-1 text-xs font-semibold">{t("controlPanel.history.rawTranscript")}</h4>
			<p className="words">{children}</p>
			{isText && <p className="muted small mt-1">{t("controlPanel.history.noAiProcessing")}</p>}
		</section>
	);
}
