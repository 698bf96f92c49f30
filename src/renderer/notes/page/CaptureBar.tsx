import "#renderer/ui/rows.css";
import "./captureBar.css";
import { CircleAlert, Mic, Square } from "lucide-react";
import { type FocusEvent, type ReactNode, useEffect, useId, useRef } from "react";
import { useTranslation } from "react-i18next";
import { recordedMs } from "#renderer/meetings/recordedMs.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { LevelBars, Spinner } from "#renderer/ui/Marks.tsx";
import { useNow } from "#renderer/ui/useNow.ts";

interface CaptureBarProps {
	noteTitle: string;
	/** The room hears that it will be recorded, or the microphone opens. */
	isStarting: boolean;
	isRecording: boolean;
	/** Why what is said now is lost. */
	trouble?: string;
	/** Since when. */
	startedAt: number;
	isProcessing: boolean;
	/** How far the transcription is. */
	processingLabel?: string;
	onStartRecording: () => void;
	onStopRecording: () => void;
	/** Beside it, while nothing is recorded. */
	children?: ReactNode;
}
/** Records into the open note. */
export function CaptureBar(props: CaptureBarProps) {
	const {
		noteTitle,
		isStarting,
		isRecording,
		trouble,
		isProcessing,
		startedAt,
		processingLabel,
		onStartRecording,
		onStopRecording,
		children,
	} = props;
	const { t } = useTranslation();
	const id = useId();
	const title = noteTitle.trim() || t("dashboard.untitledNote");
	const phase = isStarting ? "starting" : isRecording ? "recording" : isProcessing ? "processing" : "idle";
	const name = {
		starting: t("notes.capture.starting"),
		recording: trouble ?? t("notes.capture.recording"),
		processing: processingLabel ?? t("notes.editor.processing"),
		idle: t("notes.capture.recordInto"),
	}[phase];
	const bar = useKeyboardPlace(phase);
	return (
		<div {...bar} className="capture">
			{/* Not where "Stop" was: it may have been a double click. */}
			{phase === "processing" && (
				<IconButton
					label={t("notes.capture.recordInto")}
					icon={Mic}
					className="size-12"
					onClick={onStartRecording}
				/>
			)}
			<div
				className="record"
				onKeyDown={(event) => event.repeat && event.preventDefault()} // a long press on "Record" doesn't stop it, too
			>
				{phase === "starting" || phase === "processing" ? (
					<Spinner />
				) : (
					<span className="disc">
						{phase === "recording" && !trouble ? (
							<LevelBars />
						) : (
							<Icon of={phase === "idle" ? Mic : CircleAlert} size="lg" />
						)}
					</span>
				)}
				{/* It stays through all phases, so that each of them is read aloud. */}
				<span className="grow" id={id} role="status" tabIndex={-1}>
					<b>{name}</b>
					{phase !== "processing" && (
						<small className="truncate">
							<bdi>{title}</bdi>
						</small>
					)}
				</span>
				{phase === "recording" && <Elapsed since={startedAt} />}
				{(phase === "starting" || phase === "recording") && (
					<Button
						look={phase === "starting" ? "plain" : "stop"}
						size="sm"
						icon={Square}
						isIconSolid
						onClick={onStopRecording}
					>
						{t("notes.editor.stop")}
					</Button>
				)}
				{phase === "idle" && (
					<button type="button" className="item-cover" aria-labelledby={id} onClick={onStartRecording} />
				)}
			</div>
			{phase === "idle" && children}
		</div>
	);
}

/** Whoever works the bar by keyboard finds the next phase's button, or its words, under their fingers. */
function useKeyboardPlace(phase: string) {
	const ref = useRef<HTMLDivElement>(null);
	const isHeld = useRef(false);
	useEffect(() => {
		const next = phase === "processing" ? "[role=status]" : "button";
		if (isHeld.current) ref.current?.querySelector<HTMLElement>(next)?.focus();
	}, [phase]);
	return {
		ref,
		onFocus: ({ target }: FocusEvent) => {
			isHeld.current = target.matches(":focus-visible");
		},
		onBlur: () => {
			isHeld.current = false; // not heard where the button itself has gone
		},
	};
}

function Elapsed({ since }: { since: number }) {
	useNow(1000, since);
	const seconds = Math.max(0, Math.floor(recordedMs(since) / 1000));
	const parts = [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, "0"));
	return <span className="time">{parts.join(":")}</span>;
}
