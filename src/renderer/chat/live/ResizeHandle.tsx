/*
 * Turns pointer drags and arrow keys on a focusable separator into new widths for the panel. It
 * keeps no width of its own: each result is clamped and goes to onChange, and the parent has to
 * pass it back as width, or the next key would step from the old value.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from "react";
import { useTranslation } from "react-i18next";
import { clampLivePanelWidth, LIVE_PANEL_WIDTHS } from "./livePanel.ts";

const KEY_STEP_PX = 16;

interface ResizeHandleProps {
	width: number;
	onChange: (width: number) => void;
}
/** On the left edge: to the left means wider. */
export function ResizeHandle({ width, onChange }: ResizeHandleProps) {
	const { t } = useTranslation();
	// Where the pointer and the width were when a drag began; null between drags, so that mere
	// hovering changes nothing.
	const drag = useRef<{ x: number; width: number } | null>(null);
	const begin = (event: PointerEvent) => {
		event.currentTarget.setPointerCapture(event.pointerId);
		drag.current = { x: event.clientX, width };
	};
	const move = ({ clientX }: PointerEvent) => {
		// Reckoned from the start of the drag, not from the last move: begun at x 500 with a width
		// of 300, a pointer at 460 gives 300 + 500 - 460 = 340.
		if (drag.current) onChange(clampLivePanelWidth(drag.current.width + drag.current.x - clientX));
	};
	const end = () => {
		drag.current = null;
	};
	const press = (event: KeyboardEvent) => {
		const step = { ArrowLeft: KEY_STEP_PX, ArrowRight: -KEY_STEP_PX }[event.key];
		// Other keys keep what they do by default, so Tab still leaves the handle.
		if (!step) return;
		event.preventDefault();
		onChange(clampLivePanelWidth(width + step));
	};
	return (
		// biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
		<div
			className="handle"
			role="separator"
			tabIndex={0}
			aria-orientation="vertical"
			aria-label={t("chat.live.panel.resize")}
			aria-valuemin={LIVE_PANEL_WIDTHS.least}
			aria-valuemax={LIVE_PANEL_WIDTHS.most}
			aria-valuenow={width}
			onPointerDown={begin}
			onPointerMove={move}
			onPointerUp={end}
			onPointerCancel={end}
			onKeyDown={press}
		/>
	);
}
