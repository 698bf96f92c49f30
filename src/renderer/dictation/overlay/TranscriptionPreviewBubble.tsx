/*
 * Shows the running text of a dictation in a window of its own and closes that window when nothing
 * is left to show. Messages from the bridge become events; each is first checked against the
 * newest state, and either hides the window or goes to the reducer. Phase and visibility then
 * decide which timer runs: one that hides a final text, or one that resets a hidden preview. The
 * card reports its height back through the bridge, so that the window follows the text.
 */
import "./previewBubble.css";
import { Check, Copy, X } from "lucide-react";
import { type CSSProperties, useEffect, useLayoutEffect, useReducer, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { tell } from "#renderer/dictation/tell.ts";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { settle } from "#utils/lib/settle.ts";
import { SwayingBars } from "./indicators.tsx";
import {
	emptyPreview,
	isNothingLeft,
	type PreviewEvent,
	type PreviewState,
	reducePreview,
	shownText,
} from "./previewState.ts";

/**
 * Used twice: for the timer that hides the window and, as --time, for the styles of the card, so
 * both keep the same length.
 */
const FINAL_HOLD_MS = 4000;
const COPIED_FLASH_MS = 1400;
/** The window fades out first. */
const RESET_DELAY_MS = 220;
const WIDTH_PX = 420;
const MARGIN_PX = 16;

/**
 * Only asks for the window to be hidden; the state here stays as it is until a message or a timer
 * changes it.
 */
const hide = () => tell("The preview stays", bridge.hideDictationPreview());

/** The window above the overlay that shows what was understood so far, then the final text for some seconds. */
export default function TranscriptionPreviewBubble() {
	// The window is made when a dictation begins, and that first message comes before this page listens.
	const [state, dispatch] = useReducer(reducePreview, { ...emptyPreview, isVisible: true });
	// The listeners below are registered once and would otherwise see the state of the first
	// render for good.
	const latest = useRef(state);
	useLayoutEffect(() => {
		latest.current = state;
	});
	useEffect(() => {
		const follow = (event: PreviewEvent) => {
			// Asked before the event is reduced: an event that leaves nothing to show hides the
			// window and never reaches the state.
			if (isNothingLeft(latest.current, event)) hide();
			else dispatch(event);
		};
		const stops = [
			bridge.onPreviewText((text) => follow({ type: "text", text })),
			bridge.onPreviewAppend((text) => follow({ type: "append", text })),
			bridge.onPreviewHold(({ showCleanup }) => follow({ type: "hold", showCleanup })),
			bridge.onPreviewResult(({ text }) => follow({ type: "result", text })),
			bridge.onPreviewHide(() => follow({ type: "hide" })),
		];
		return () => {
			for (const stop of stops) stop();
		};
	}, []);

	const { phase, isVisible, countdown } = state;
	// Three cases: a visible final text is hidden after 4000 ms, any other visible phase waits
	// without a timer, and an invisible preview is reset after 220 ms. A changed countdown clears
	// the running timer and starts the full time again.
	useEffect(() => {
		const isLeaving = isVisible && phase === "final";
		if (isVisible && !isLeaving) return;
		const timer = isLeaving
			? setTimeout(hide, FINAL_HOLD_MS)
			: setTimeout(() => dispatch({ type: "reset" }), RESET_DELAY_MS);
		return () => clearTimeout(timer);
	}, [isVisible, phase, countdown]);

	return (
		<div className="fixed inset-0 p-2">
			{isVisible && <PreviewCard state={state} onCopied={() => dispatch({ type: "copied" })} />}
		</div>
	);
}

const TONES = {
	listening: "var(--color-recording)",
	live: "var(--color-recording)",
	cleanup: "var(--color-primary)",
	final: "var(--color-success)",
};

export function PreviewCard({ state, onCopied }: { state: PreviewState; onCopied: () => void }) {
	const { t } = useTranslation();
	const { phase, liveText, countdown } = state;
	const text = shownText(state);
	const card = useRef<HTMLElement>(null);
	const words = useRef<HTMLDivElement>(null);
	const [isOverflowing, setIsOverflowing] = useState(false);
	useEffect(() => {
		if (!card.current) return;
		const observer = new ResizeObserver(([entry]) => {
			// Rounded up, so that no fraction of a pixel is cut off: a card of 120.4 px asks for
			// 121 + 16 = 137.
			const height = Math.ceil(entry?.target.getBoundingClientRect().height ?? 0) + MARGIN_PX;
			tell("The preview keeps its size", bridge.resizeTranscriptionPreviewWindow(WIDTH_PX, height));
		});
		observer.observe(card.current);
		return () => observer.disconnect();
	}, []);
	// Runs before painting, so that new words appear already scrolled to the end. Without text
	// there is no box to measure.
	useLayoutEffect(() => {
		const box = words.current;
		if (!box) return;
		box.scrollTop = box.scrollHeight;
		// Two pixels of tolerance: in a box of 100 px a content of 102 still fits, 103 overflows.
		setIsOverflowing(box.scrollHeight > box.clientHeight + 2);
	}, [text]);

	return (
		<section
			ref={card}
			className="bubble"
			style={{ "--tone": TONES[phase], "--time": `${FINAL_HOLD_MS}ms` } as CSSProperties}
		>
			<header role="status">
				<PhaseMark phase={phase} isLoud={liveText !== ""} />
				{/* A new phase brings a new text, which nobody has copied yet. */}
				{text && <CopyButton key={phase} text={text.trim()} onCopied={onCopied} />}
				<BareIconButton
					icon={X}
					label={t("common.close")}
					onClick={() => tell("The preview stays", bridge.dismissDictationPreview())}
				/>
			</header>
			{text && (
				<div ref={words} className="words" data-overflowing={isOverflowing || undefined}>
					<p dir="auto">{text}</p>
				</div>
			)}
			{phase === "listening" && !text && (
				<div className="waiting">
					<SwayingBars heights={[8, 13, 10]} seconds={0.9} />
					{t("transcriptionPreview.waitingForInput")}
				</div>
			)}
			{phase === "final" && <span key={countdown} className="left" />}
		</section>
	);
}

function CopyButton({ text, onCopied }: { text: string; onCopied: () => void }) {
	const { t } = useTranslation();
	const [copies, setCopies] = useState(0);
	// Copies are counted instead of flagged, because a second copy within 1400 ms must change the
	// value to restart the timer.
	useEffect(() => {
		if (copies === 0) return;
		const timer = setTimeout(() => setCopies(0), COPIED_FLASH_MS);
		return () => clearTimeout(timer);
	}, [copies]);
	const copy = async () => {
		const answer = await settle(bridge.writeClipboard(text));
		// When the bridge fails, the browser's own clipboard is tried. If that fails too, the
		// button shows no success and onCopied isn't called.
		if (!answer.success) {
			const own = await settle(navigator.clipboard.writeText(text).then(() => ({ success: true })));
			if (!own.success) return;
		}
		setCopies((count) => count + 1);
		onCopied();
	};
	const isCopied = copies > 0;
	return (
		<Button look="quiet" size="sm" onClick={() => void copy()}>
			<Icon of={isCopied ? Check : Copy} size="sm" />
			{t(isCopied ? "transcriptionPreview.copied" : "transcriptionPreview.copy")}
		</Button>
	);
}

function PhaseMark({ phase, isLoud }: { phase: PreviewState["phase"]; isLoud: boolean }) {
	const { t } = useTranslation();
	if (phase === "final") {
		return (
			<>
				<Icon of={Check} size="sm" />
				{t("transcriptionPreview.ready")}
			</>
		);
	}
	if (phase === "cleanup") {
		return (
			<>
				<SwayingBars heights={[5, 9, 7]} seconds={0.8} />
				{t("transcriptionPreview.polishing")}
			</>
		);
	}
	// Both "listening" and "live" end up here; only the dot differs once there is live text.
	return (
		<>
			<span className="dot dot-recording" data-loud={isLoud || undefined} />
			{t("transcriptionPreview.listening")}
		</>
	);
}
