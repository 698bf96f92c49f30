/** The two long-lived windows have no marker of their own; the control panel says so in its address. */
export const isControlPanel = ({ pathname, search }: Pick<Location, "pathname" | "search">): boolean =>
	pathname.includes("control") || search.includes("panel=true");

const WINDOW_MARKERS = [
	"meeting-notification",
	"update-notification",
	"recording-notice",
	"transcription-preview",
	"note-picker",
	"chat-popout",
	"model-wizard",
] as const;
export type WindowMarker = (typeof WINDOW_MARKERS)[number];

/** The first marker that occurs anywhere in the address decides; none means the control panel or the overlay. */
export const findWindowMarker = (search: string): WindowMarker | undefined =>
	WINDOW_MARKERS.find((marker) => search.includes(`${marker}=true`));
