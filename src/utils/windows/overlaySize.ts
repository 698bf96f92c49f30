import type { OverlaySize } from "#types/settings.ts";
import type { Size } from "#types/shell.ts";

interface OverlaySizeScale {
	/** Diameter of the microphone button. */
	micPx: number;
	iconIdlePx: number;
	/** While hovered, recording or processing. */
	iconActivePx: number;
	/** Of the window before the page has measured its content. */
	windowBase: Size;
}

const OVERLAY_SIZE_SCALE: Readonly<Record<OverlaySize, OverlaySizeScale>> = {
	small: { micPx: 44, iconIdlePx: 18, iconActivePx: 20, windowBase: { width: 120, height: 120 } },
	medium: { micPx: 56, iconIdlePx: 24, iconActivePx: 26, windowBase: { width: 144, height: 144 } },
	large: { micPx: 68, iconIdlePx: 28, iconActivePx: 30, windowBase: { width: 168, height: 168 } },
};

export const isOverlaySize = (size: unknown): size is OverlaySize =>
	typeof size === "string" && Object.hasOwn(OVERLAY_SIZE_SCALE, size);

export const getOverlaySizeScale = (size?: string): OverlaySizeScale =>
	OVERLAY_SIZE_SCALE[isOverlaySize(size) ? size : "medium"];
