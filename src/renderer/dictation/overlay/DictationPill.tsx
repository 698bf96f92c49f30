import "./overlay.css";
import { Captions, Ellipsis, type LucideIcon, X } from "lucide-react";
import { type MouseEvent, type ReactNode, type Ref, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { DictationActions } from "#renderer/dictation/dictationController.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { OverlayHitRect, OverlaySize, PanelStartPosition } from "#types/settings.ts";
import type { MicState } from "./micTip.ts";
import { OverlayMicButton } from "./OverlayMicButton.tsx";
import { OverlayTooltip } from "./OverlayTooltip.tsx";

const CLICK_DEBOUNCE_MS = 200;
const DRAG_THRESHOLD_PX = 6;
/** So long a second press discards what was said. */
export const CONFIRM_MS = 3000;

export interface DictationPillProps {
	ref?: Ref<HTMLDivElement>;
	anchor: PanelStartPosition;
	size: OverlaySize;
	state: MicState;
	micTip: string;
	isRecording: boolean;
	/** The pointer is on the controls, or holds them. */
	isExpanded: boolean;
	isDragging: boolean;
	/** By the cancel key, wherever the pointer is. */
	isDiscardAsked?: boolean;
	hasLiveTranscript: boolean;
	/** Given while it is open. The buttons below it stay where they are: a second click closes it. */
	menu?: ReactNode;
	actions: Pick<DictationActions, "toggleListening" | "cancelRecording" | "cancelProcessing">;
	onOpenMenu: () => void;
	onCloseMenu: () => void;
	onOpenLiveTranscript: () => void;
	onDragStart: (pressed: OverlayHitRect) => void;
	onFocusChange: (hasFocus: boolean) => void;
}

/** The column of controls: what a click, a press or a drag means. */
export function DictationPill(props: DictationPillProps) {
	const { anchor, size, state, isRecording, isExpanded, isDragging, menu, actions, onCloseMenu } = props;
	const { isDiscardAsked = false } = props;
	const { t } = useTranslation();
	/** On the screen: a notice that comes or goes under a pressed button changes its place on the page. */
	const press = useRef<{ screenX: number; screenY: number; from: OverlayHitRect } | null>(null);
	const hasMoved = useRef(false);
	const lastClickAt = useRef(-CLICK_DEBOUNCE_MS);
	const isBusy = state === "recording" || state === "processing";
	const isMenuOpen = Boolean(menu);
	const toggleMenu = isMenuOpen ? onCloseMenu : props.onOpenMenu;
	/** Who clicks the sign of a recording wants to end it, and would else be heard by a dictation, too. */
	const isForMenu = state === "conversation";

	const { onDragStart } = props;
	useEffect(() => {
		// Of the whole page: a quick drag has left the button before its first movement is told.
		const startDrag = (event: globalThis.MouseEvent) => {
			const pressed = press.current;
			if (!pressed || hasMoved.current || event.buttons === 0) return; // released outside the page
			const { screenX, screenY, from } = pressed;
			if (Math.hypot(event.screenX - screenX, event.screenY - screenY) <= DRAG_THRESHOLD_PX) return;
			hasMoved.current = true;
			onCloseMenu();
			onDragStart(from);
			event.preventDefault();
		};
		const release = () => {
			press.current = null;
		};
		window.addEventListener("mousemove", startDrag);
		window.addEventListener("mouseup", release);
		return () => {
			window.removeEventListener("mousemove", startDrag);
			window.removeEventListener("mouseup", release);
		};
	}, [onDragStart, onCloseMenu]);
	const click = (event: MouseEvent) => {
		event.preventDefault();
		const wasDrag = hasMoved.current;
		hasMoved.current = false;
		if (wasDrag) return;
		if (isForMenu) return toggleMenu();
		onCloseMenu();
		const now = performance.now(); // the clock of the day can be set back
		if (now - lastClickAt.current < CLICK_DEBOUNCE_MS) return;
		lastClickAt.current = now;
		actions.toggleListening();
	};
	const sideButton = (label: string, icon: LucideIcon, act: () => void, hasPopup?: boolean) => (
		<div className="slot">
			<OverlayTooltip text={label} anchor={anchor} isDisabled={isMenuOpen}>
				<button
					type="button"
					className="side-button"
					aria-label={label}
					aria-haspopup={hasPopup && "menu"}
					aria-expanded={hasPopup && isMenuOpen}
					onClick={act}
				>
					<Icon of={icon} size="sm" />
				</button>
			</OverlayTooltip>
		</div>
	);
	return (
		<div
			ref={props.ref}
			className="pill"
			data-size={size}
			data-anchor={anchor}
			data-dragging={isDragging || undefined}
			// The second half of a double click would undo the first, or answer a question that nobody has read.
			onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}
		>
			{menu}
			{!menu && isBusy && (isExpanded || isDiscardAsked) && (
				<DiscardButton
					key={String(isDiscardAsked)} // the question is open from its beginning
					isAsked={isDiscardAsked}
					anchor={anchor}
					label={t(isRecording ? "app.buttons.cancelRecording" : "app.buttons.cancelProcessing")}
					onDiscard={isRecording ? actions.cancelRecording : actions.cancelProcessing}
				/>
			)}
			{(isMenuOpen || isExpanded) && sideButton(t("app.commandMenu.menu"), Ellipsis, toggleMenu, true)}
			{props.hasLiveTranscript &&
				sideButton(t("app.overlay.openLiveTranscript"), Captions, props.onOpenLiveTranscript)}
			<OverlayTooltip text={props.micTip} anchor={anchor} isDisabled={isMenuOpen || isDragging}>
				<OverlayMicButton
					state={state}
					{...(isForMenu
						? { "aria-label": props.micTip, "aria-haspopup": "menu", "aria-expanded": isMenuOpen }
						: { "aria-label": t(`app.commandMenu.${state === "recording" ? "stop" : "start"}Listening`) })}
					onMouseDown={(event) => {
						if (event.button !== 0) return;
						if (!isForMenu) onCloseMenu();
						const { clientX: x, clientY: y, screenX, screenY } = event;
						const from = { x, y, width: 1, height: 1, viewWidth: innerWidth, viewHeight: innerHeight };
						press.current = { screenX, screenY, from };
						hasMoved.current = false;
					}}
					onClick={click}
					onContextMenu={(event) => event.preventDefault()}
					onFocus={(event) => event.target.matches(":focus-visible") && props.onFocusChange(true)}
					onBlur={() => props.onFocusChange(false)}
				/>
			</OverlayTooltip>
		</div>
	);
}

interface DiscardButtonProps {
	anchor: PanelStartPosition;
	label: string;
	isAsked: boolean;
	onDiscard: () => void;
}
/** What was said is gone with the second press. The question goes away by itself, or with the pointer. */
function DiscardButton({ anchor, label, isAsked, onDiscard }: DiscardButtonProps) {
	const { t } = useTranslation();
	const [isAsking, setIsAsking] = useState(isAsked);
	useEffect(() => {
		if (!isAsking) return;
		const timer = setTimeout(() => setIsAsking(false), CONFIRM_MS);
		return () => clearTimeout(timer);
	}, [isAsking]);
	if (!isAsking) {
		return (
			<div className="slot">
				<OverlayTooltip text={label} anchor={anchor}>
					<button type="button" className="side-button" aria-label={label} onClick={() => setIsAsking(true)}>
						<Icon of={X} size="sm" />
					</button>
				</OverlayTooltip>
			</div>
		);
	}
	const hint = t("app.overlay.confirmDiscardHint");
	return (
		<div className="slot slot-discard">
			<button type="button" className="discard" aria-label={hint} title={hint} onClick={onDiscard}>
				{anchor === "bottom-left" && <Icon of={X} size="sm" />}
				{t("app.overlay.confirmDiscard")}
				{anchor !== "bottom-left" && <Icon of={X} size="sm" />}
			</button>
		</div>
	);
}
