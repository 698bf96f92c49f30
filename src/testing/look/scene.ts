import type { Start } from "#main/start.ts";
import type { Size } from "#types/shell.ts";

/** One picture, made in light and in dark. */
export interface Scene {
	/** `npm run look panel` takes "panel" and every "panel-…". */
	name: string;
	/** How the address of its window begins after the "?"; the overlay has none. */
	query: string;
	/** Runs inside the application, where only its arguments are known. `noteId` has most in it. */
	open?: (start: Start, noteId: number) => unknown;
	/** Shows the parts that screens are built of, which is a page of its own. */
	isGallery?: boolean;
	/** Of a page that no window of the application shows in this way. */
	size?: Size;
	/** Else the window is as large as it opens. */
	resized?: Size;
	/** What the picture waits for; else anything visible. */
	shows?: string;
	/** Runs in the page then, and what it changes is waited for as well. */
	act?: string;
	/** As with a zoom of 200 %. */
	isLarge?: boolean;
	/** Opens a message box, which is no page of the application. */
	isBox?: boolean;
	/** Before there is any note. */
	isEmpty?: boolean;
	/** Its clocks stand still from then on. */
	isFrozen?: boolean;
}
