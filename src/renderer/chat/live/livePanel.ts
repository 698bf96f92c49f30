/** The transcript beside the chat, as each kind of window remembers it. */

const WIDTHS = { least: 240, first: 300, most: 420 };
/** From here on there is room for it beside the chat. */
const COLUMN_FROM_PX = 680;

export const livePanelStorageKey = (setting: "width" | "visible", isCompact: boolean): string =>
	`chat.liveTranscript.${setting}.${isCompact ? "popout" : "panel"}`;

/** Whole pixels, whatever was stored or dragged. */
export function clampLivePanelWidth(value: unknown): number {
	const width = Number(value);
	return Number.isNaN(width)
		? WIDTHS.first
		: Math.round(Math.min(WIDTHS.most, Math.max(WIDTHS.least, width)));
}
export const LIVE_PANEL_WIDTHS: Readonly<typeof WIDTHS> = WIDTHS;

/** In a narrow window the transcript is a strip that opens over the chat. */
export const resolveLivePanelLayout = (isCompact: boolean, width: number | null): "column" | "strip" =>
	!isCompact || (width !== null && width >= COLUMN_FROM_PX) ? "column" : "strip";
