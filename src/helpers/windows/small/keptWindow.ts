import { setTimeout as pause } from "node:timers/promises";
import { loadOrClose, type Pages } from "#helpers/windows/pages.ts";
import type { HeldWindows, WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { ShellPage, ShellWindow, Size } from "#types/shell.ts";
import { overlap, placeAbove } from "#utils/windows/placement.ts";

/** A screen that fails never says that it stands. */
const DRAW_LIMIT_MS = 10_000;

/** A page that has loaded still has to draw its screen. */
const whenDrawn = (page: ShellPage) =>
	new Promise<void>((resolve) => {
		for (const event of ["listening", "destroyed"] as const) page.once(event, resolve);
	});

/** A window that is made on first use, hidden between uses, and made anew after it was closed. */
export class KeptWindow {
	/** What was asked for last. It may change while the page is still loading. */
	isWanted = false;
	private loading: Promise<void> = Promise.resolve();
	private loadedQuery = "";
	/** The overlay above which it stands. */
	private below: ShellWindow | null = null;

	constructor(
		private readonly ctx: WindowsContext,
		private readonly pages: Pages,
		private readonly field: keyof HeldWindows,
	) {}

	get live(): ShellWindow | null {
		const window = this.ctx.manager[this.field];
		const isClosing = window?.page.isLeaving && !window.page.isLoadingMainFrame;
		return isClosing ? null : window;
	}

	/**
	 * Its page has loaded with this query; another query loads it again.
	 * Null when the window was closed or hidden meanwhile, and shall not be shown any more.
	 */
	async ensure(query: Record<string, string>, create: () => ShellWindow): Promise<ShellWindow | null> {
		this.isWanted = true;
		const isOpen = this.live !== null;
		const window = this.live ?? create();
		if (!isOpen) this.ctx.hold(this.field, window);
		const wanted = new URLSearchParams(query).toString();
		if (!isOpen || wanted !== this.loadedQuery) {
			this.loadedQuery = wanted;
			const drawn = whenDrawn(window.page);
			this.loading = loadOrClose(this.pages, window, query).then(() =>
				Promise.race([drawn, pause(DRAW_LIMIT_MS, undefined, { ref: false })]),
			);
		}
		await this.loading;
		return this.isWanted && this.live === window ? window : null;
	}

	hide(): void {
		this.isWanted = false;
		this.live?.hide();
	}

	/**
	 * On the overlay's display. Without an overlay the window keeps its place.
	 *
	 * @param staysPut people press what is in it, so that it moves only out of the overlay's way
	 */
	placeAboveOverlay(size: Size, gapPx: number, { staysPut = false } = {}): void {
		const { shell, manager } = this.ctx;
		const place = (wanted: Size) => {
			const anchor = manager.mainWindow?.bounds;
			const area = anchor && shell.screen.nearest(anchor).workArea;
			this.live?.setBounds(area ? placeAbove(anchor, wanted, gapPx, area) : wanted);
		};
		place(size);
		const overlay = manager.mainWindow;
		if (!overlay || overlay === this.below) return;
		this.below = overlay;
		// It grows for its menu and for notices, and they must stay in sight.
		const follow = () => {
			if (!this.live?.isVisible) return;
			if (!staysPut || overlap(this.live.bounds, overlay.bounds)) place(this.live.bounds);
		};
		overlay.on("resized", follow);
		overlay.on("moved", follow);
	}
}
