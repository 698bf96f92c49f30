import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { tell } from "#renderer/dictation/tell.ts";
import { measureOverlay } from "#utils/dictation/measureOverlay.ts";
import { settle } from "#utils/lib/settle.ts";
import { roomBeside, TIP_ROOM_PX } from "./roomBeside.ts";

/** Asks the overlay to fit its window to what it shows now. */
export const OVERLAY_REMEASURE = "overlay-remeasure";
/** Around the controls: nothing to press there. */
const SPACE_PX = 4;

export interface OverlayScreen {
	isMenuOpen: boolean;
	/** A dictation starts, records or is recognised. */
	isBusy: boolean;
	isDragging: boolean;
	toastCount: number;
}

/**
 * Keeps the transparent window as large as its content, lets it take the mouse only where and while it shows something,
 * and the keyboard only for its menu. Whether the pointer is on the controls comes from the main process: the page's own
 * events would report leaves whenever the window grows under a resting pointer.
 */
export function useOverlayWindow(screen: OverlayScreen) {
	const { isMenuOpen, isBusy, isDragging, toastCount } = screen;
	const [isUnderPointer, setIsUnderPointer] = useState(false);
	const [hasFocus, setHasFocus] = useState(false);
	const isHovered = isUnderPointer || hasFocus;
	const content = useRef<HTMLDivElement>(null);
	const lastReport = useRef(false);
	const latest = useRef({ ...screen, isHovered });
	useLayoutEffect(() => {
		latest.current = { isMenuOpen, isBusy, isDragging, toastCount, isHovered };
	});

	const reportHitRect = useCallback(() => {
		const box = content.current?.getBoundingClientRect();
		if (!box) return;
		bridge.reportOverlayHitRect({
			x: box.left + SPACE_PX,
			y: box.top,
			width: box.width - 2 * SPACE_PX,
			height: box.height - SPACE_PX,
			viewWidth: window.innerWidth,
			viewHeight: window.innerHeight,
		});
	}, []);
	const fit = useCallback(() => {
		reportHitRect();
		const { isHovered, isDragging } = latest.current;
		const { width, height } = measurePage(content.current, isHovered && !isDragging);
		tell("The overlay keeps its size", bridge.resizeMainWindowBounds(width, height));
	}, [reportHitRect]);

	useEffect(() => {
		void takeKeyboard(false); // a page that crashed with its menu open had taken it
		const stopPointer = bridge.onOverlayPointer(({ inside }) => {
			lastReport.current = inside;
			if (!inside) {
				if (!latest.current.isDragging) setIsUnderPointer(false);
				return;
			}
			setIsUnderPointer(true);
			// A press that follows starts a dictation for the application that still has the focus.
			if (!latest.current.isBusy) tell("The paste target is unknown", bridge.capturePasteTarget());
		});
		const observer = new ResizeObserver(fit);
		// Also notices grow, when somebody opens their details
		for (const part of [content.current, findToasts()]) if (part) observer.observe(part);
		window.addEventListener(OVERLAY_REMEASURE, fit);
		window.addEventListener("resize", reportHitRect);
		return () => {
			stopPointer?.();
			observer.disconnect();
			window.removeEventListener(OVERLAY_REMEASURE, fit);
			window.removeEventListener("resize", reportHitRect);
		};
	}, [fit, reportHitRect]);

	// Where the overlay can't follow the pointer, the button is released beside it.
	useEffect(() => {
		if (!isDragging) setIsUnderPointer(lastReport.current);
	}, [isDragging]);

	const needsMouse = isMenuOpen || isBusy || isDragging || toastCount > 0;
	useEffect(() => takeMouse(needsMouse), [needsMouse]);

	// Before this is painted, and once more when all of it is in its place.
	useLayoutEffect(fit, [isMenuOpen, isBusy, isDragging, toastCount, isHovered, fit]);
	useEffect(fit, [isMenuOpen, isBusy, isDragging, toastCount, isHovered, fit]);

	useEffect(() => {
		if (!isMenuOpen) return;
		void takeKeyboard(true);
		return () => void takeKeyboard(false);
	}, [isMenuOpen]);

	return { isHovered, setHasFocus, content };
}

const takeMouse = (isWanted: boolean) =>
	tell("The mouse could not be taken", bridge.setMainWindowInteractivity(isWanted));

async function takeKeyboard(isWanted: boolean): Promise<void> {
	const answer = await settle(bridge.setMainWindowFocusable(isWanted));
	if (isWanted && !answer.success) {
		tell("The keyboard could not be taken", bridge.setMainWindowInteractivity(true, true));
	}
}

const findToasts = () => document.querySelector(".toasts");

function measurePage(content: HTMLElement | null, isHovered: boolean) {
	const boxOf = (element: Element) => element.getBoundingClientRect();
	const toasts = findToasts();
	return measureOverlay({
		view: { width: window.innerWidth, height: window.innerHeight },
		content: content && boxOf(content),
		floating: [...(content?.querySelectorAll("[data-overlay-float]") ?? [])].map(boxOf),
		toasts: toasts?.firstChild ? boxOf(toasts) : null, // empty it has its distance from the corner
		width: isHovered && content ? Math.min(TIP_ROOM_PX, roomBeside(content)) : 0,
	});
}
