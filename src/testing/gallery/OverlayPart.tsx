/*
 * Draws the dictation pill and the transcription preview card in many states, once over a light
 * ground and once over a dark one. A resting set of props is spread into each pill and then partly
 * overridden, and the preview cards are filled from the empty preview state in the same way.
 * Nothing here listens, records or changes state.
 */
import type { ReactNode } from "react";
import { DictationPill, type DictationPillProps } from "#renderer/dictation/overlay/DictationPill.tsx";
import type { MicState } from "#renderer/dictation/overlay/micTip.ts";
import { emptyPreview, type PreviewState } from "#renderer/dictation/overlay/previewState.ts";
import { PreviewCard } from "#renderer/dictation/overlay/TranscriptionPreviewBubble.tsx";
import type { OverlaySize } from "#types/settings.ts";

/**
 * With the five states below this gives 3 × 5 = 15 pills for each ground.
 */
const SIZES: OverlaySize[] = ["small", "medium", "large"];
/**
 * The grid that shows them has five columns, so each row holds one size. A sixth state would need
 * a sixth column to keep that order.
 */
const STATES: MicState[] = ["idle", "hover", "conversation", "recording", "processing"];
const nothing = () => {};
/**
 * Base props for the pills. They must be spread first, since later props win: size and state
 * replace "medium" and "idle" in the grid. The two cancel actions return false, unlike the other
 * handlers, which return nothing.
 */
const resting: DictationPillProps = {
	anchor: "bottom-right",
	size: "medium",
	state: "idle",
	micTip: "Kitchen refit, week 3 · Ctrl+Shift+Super",
	isRecording: false,
	isExpanded: false,
	isDragging: false,
	hasLiveTranscript: false,
	actions: { toggleListening: nothing, cancelRecording: () => false, cancelProcessing: () => false },
	onOpenMenu: nothing,
	onCloseMenu: nothing,
	onOpenLiveTranscript: nothing,
	onDragStart: nothing,
	onFocusChange: nothing,
};
const words = "The plasterer can start on Tuesday, provided the sockets are moved first";
/**
 * Only what differs from emptyPreview is listed. The empty first entry shows that state unchanged
 * and gets the key "waiting"; the others use their phase as key, so no phase may occur twice.
 */
const PREVIEWS: Partial<PreviewState>[] = [
	{},
	{ phase: "live", liveText: `${words}, and` },
	{ phase: "cleanup", liveText: words.toLowerCase() },
	{ phase: "final", finalText: `${words}.` },
];

function Desktop({ className, children }: { className: string; children: ReactNode }) {
	return <div className={`grid content-start gap-7 p-6 ${className}`}>{children}</div>;
}

/** The overlay in every state, over a light and a dark desktop. */
export function OverlayPart() {
	// The class name of the ground serves as its key. The three expanded pills below the grid
	// differ only in their anchor and keep the medium size from the resting props.
	return (
		<section className="col-span-2 grid grid-cols-2" id="overlay">
			{["bg-[#dfe4e2]", "bg-[#20262c]"].map((ground) => (
				<Desktop key={ground} className={ground}>
					<div className="grid grid-cols-5 items-center justify-items-center gap-4">
						{SIZES.flatMap((size) =>
							STATES.map((state) => (
								<DictationPill key={size + state} {...resting} size={size} state={state} />
							)),
						)}
					</div>
					<div className="flex items-end justify-end gap-16">
						{(["bottom-left", "center", "bottom-right"] as const).map((anchor) => (
							<DictationPill
								key={anchor}
								{...resting}
								{...{
									anchor,
									state: "recording",
									isRecording: true,
									isExpanded: true,
									hasLiveTranscript: true,
								}}
							/>
						))}
					</div>
					<div className="grid justify-items-end gap-3">
						{PREVIEWS.map((preview) => (
							<PreviewCard
								key={preview.phase ?? "waiting"}
								state={{ ...emptyPreview, ...preview }}
								onCopied={nothing}
							/>
						))}
					</div>
				</Desktop>
			))}
		</section>
	);
}
