import "./captureBar.css";
import { Mic, Square } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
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
	const title = noteTitle.trim() || t("dashboard.untitledNote");
	const words = (name: string, second?: string): ReactNode => (
		<span className="grow">
			<b>{name}</b>
			{second && <small className="truncate">{second}</small>}
		</span>
	);
	const stop = (
		<Button
			look={isStarting ? "plain" : "stop"}
			size="sm"
			icon={Square}
			isIconSolid
			onClick={onStopRecording}
		>
			{t("notes.editor.stop")}
		</Button>
	);
	const isIdle = !isStarting && !isRecording && !isProcessing;
	return (
		<div className="capture">
			{isStarting && (
				<div className="record" role="status">
					<Spinner />
					{words(t("notes.capture.starting"), title)}
					{stop}
				</div>
			)}
			{isRecording && (
				<div className="record">
					<span className="disc">
						<LevelBars />
					</span>
					{words(trouble ?? t("notes.capture.recording"), title)}
					<Elapsed since={startedAt} />
					{stop}
				</div>
			)}
			{!isRecording && isProcessing && (
				<div className="record" role="status">
					<Spinner />
					{words(processingLabel ?? t("notes.editor.processing"))}
				</div>
			)}
			{isIdle && (
				<button type="button" className="record" onClick={onStartRecording}>
					<span className="disc">
						<Icon of={Mic} size="lg" />
					</span>
					{words(t("notes.capture.recordInto"), title)}
				</button>
			)}
			{isIdle && children}
		</div>
	);
}

function Elapsed({ since }: { since: number }) {
	const seconds = Math.max(0, Math.round((useNow() - since) / 1000));
	const parts = [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, "0"));
	return <span className="time">{parts.join(":")}</span>;
}
