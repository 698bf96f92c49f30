/*
 * Draws a summary's node in the editor as a chip that can open it, play its recording or be
 * removed. What opening and finding a recording mean comes from the context, so the chip itself
 * knows only the node's attributes. The recording is looked up at the first press of play; its id
 * is then kept, and later presses only show or hide the player.
 */
import "./brewChip.css";
import { type NodeViewProps, NodeViewWrapper } from "@tiptap/react";
import { ChevronUp, Coffee, Play, X } from "lucide-react";
import { createContext, useContext, useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { RecordingPlayer } from "#renderer/ui/RecordingPlayer.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

export interface BrewChipHandlers {
	onOpen?: (brewId: number) => void;
	/** Answers the id of the summary's recording. */
	onPlayRecording?: (brewId: number) => Promise<number | null>;
}
/**
 * Without a provider the chip is still drawn: opening does nothing, and play ends as
 * "unavailable".
 */
export const BrewChipContext = createContext<BrewChipHandlers>({});

/**
 * Goes from "closed" over "asking" to "open" or "unavailable". While "asking" the button is
 * disabled, so no second search starts beside the first.
 */
type Playback = "closed" | "asking" | "open" | "unavailable";

export function BrewChipView({ node, deleteNode }: NodeViewProps) {
	const { t, i18n } = useTranslation();
	const { onOpen, onPlayRecording } = useContext(BrewChipContext);
	const [playback, setPlayback] = useState<Playback>("closed");
	const [recordingId, setRecordingId] = useState<number | null>(null);
	const { brewId, createdAt } = node.attrs;
	const title: string = node.attrs.title || t("notes.brews.chipUntitled");
	// No conversion takes place: null, undefined and a numeric string such as "7" all count as no
	// summary.
	const hasBrew = Number.isFinite(brewId);

	const findRecording = async () => {
		setPlayback("asking");
		// No summary, no handler, a rejected search and an empty answer all end as null. Without a
		// handler the optional call skips `.catch` as well.
		const found = (hasBrew && (await onPlayRecording?.(brewId).catch(() => null))) || null;
		setRecordingId(found);
		setPlayback(found === null ? "unavailable" : "open");
	};
	// From "unavailable" no id is known, so another press searches again.
	const togglePlayback = () => {
		if (playback === "open") return setPlayback("closed");
		if (recordingId !== null) return setPlayback("open");
		inBackground(logger, "Finding a summary's recording", findRecording);
	};
	const playLabel = {
		closed: t("notes.brews.chipPlay"),
		asking: t("notes.brews.chipPlay"),
		open: t("notes.brews.chipHidePlayer"),
		unavailable: t("notes.brews.chipPlayUnavailable"),
	}[playback];
	return (
		<NodeViewWrapper className="brew-chip" contentEditable={false}>
			<button
				type="button"
				className="brew-chip-open"
				aria-label={t("notes.brews.chipOpen", { title })}
				onClick={() => hasBrew && onOpen?.(brewId)}
			>
				<Icon of={Coffee} />
				<b className="truncate">{title}</b>
				{createdAt && <time>{formatTime(createdAt, i18n.language)}</time>}
			</button>
			{playback === "unavailable" && (
				<span className="muted small px-1.5" role="status">
					{playLabel}
				</span>
			)}
			<BareIconButton
				icon={playback === "open" ? ChevronUp : Play}
				label={playLabel}
				title={playLabel}
				disabled={playback === "asking"}
				onClick={togglePlayback}
			/>
			<BareIconButton
				icon={X}
				label={t("notes.brews.chipRemove")}
				title={t("notes.brews.chipRemove")}
				onClick={deleteNode}
			/>
			{playback === "open" && recordingId !== null && (
				<RecordingPlayer
					recording={{ id: recordingId, has_audio: 1, audio_duration_ms: null }}
					className="w-full"
				/>
			)}
		</NodeViewWrapper>
	);
}

/** What is no date is shown as it stands. */
function formatTime(time: string, language: string): string {
	const date = parseStoreTime(time);
	// `format` throws a RangeError on an invalid date, which would break the drawing of the chip.
	if (Number.isNaN(date.getTime())) return time;
	return new Intl.DateTimeFormat(language, {
		month: "short",
		day: "numeric",
		hour: "numeric",
		minute: "2-digit",
	}).format(date);
}
