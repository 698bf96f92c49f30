import type { BridgeEvents } from "#bridge/appBridge.ts";
import { keepOnScreen } from "#helpers/windows/keepOnScreen.ts";
import { loadOrClose, type Pages } from "#helpers/windows/pages.ts";
import { NOTICE_SIZE } from "#helpers/windows/windowConfig.ts";
import type { HeldWindows, WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { Rect, ShellWindow } from "#types/shell.ts";
import { getNotificationPosition, isSameRect, overlap, placeBelow } from "#utils/windows/placement.ts";

const READY_FALLBACK_MS = 3000;
/** Pages answer up to 600 ms after the click. */
const LAST_ANSWER_MS = 1000;

const NOTICES = ["notificationWindow", "updateNotificationWindow", "recordingNoticeWindow"] as const;
/** Each card has as much empty space around it in its window: two windows share it. */
const CARD_GAP_PX = 8;
const MAX_HEIGHT = 200;

type DataChannel = "meeting-notification-data" | "update-notification-data" | "recording-notice-data";

interface NoticeKind<C extends DataChannel> {
	field: keyof HeldWindows;
	/** Picks the page. */
	query: string;
	channel: C;
	/** Shows the window; its page has its content now. */
	appear(window: ShellWindow): void;
	onFallback?(): void;
	/** What it doesn't cover. */
	findKeptFree?(): Rect[];
}

/**
 * One kind of notice in the corner of the screen. Its page asks for the data, draws it and reports that it is ready;
 * only then the window appears, so that it never flashes empty. A new notice replaces the one before.
 */
export class NoticeWindow<C extends DataChannel> {
	/** Of the notice that is open or still loading. */
	data: BridgeEvents[C] | null = null;
	isReady = false;

	constructor(
		private readonly ctx: WindowsContext,
		private readonly pages: Pages,
		private readonly kind: NoticeKind<C>,
	) {}

	get live(): ShellWindow | null {
		return this.ctx.manager[this.kind.field];
	}

	/** False when it was dismissed or replaced while its page was loading. */
	async open(
		data: BridgeEvents[C],
		{ height = NOTICE_SIZE.height, clickThrough = false } = {},
	): Promise<boolean> {
		this.dismiss();
		const { shell, config } = this.ctx;
		const { workArea } = shell.screen.primary();
		const place = { ...getNotificationPosition(workArea, NOTICE_SIZE), height };
		const window = shell.windows.create({ ...config.NOTIFICATION_WINDOW_CONFIG, ...place });
		this.ctx.hold(this.kind.field, window);
		const stopFollowing = shell.screen.onChange(() => keepOnScreen(window, shell.screen));
		window.on("closed", stopFollowing);
		if (clickThrough) window.setClickThrough(true);
		config.setupAlwaysOnTop(window);
		this.data = data; // the page asks for it before it has finished loading
		await loadOrClose(this.pages, window, { [this.kind.query]: "true" });
		if (this.live !== window) return false;
		this.after(READY_FALLBACK_MS, () => {
			if (this.isReady) return;
			this.kind.onFallback?.();
			window.page.send(this.kind.channel, data);
			this.ready();
		});
		return true;
	}

	/** Its page knows how high its texts are. */
	ready(height?: number): void {
		const window = this.live;
		if (!window) return;
		if (!this.isReady) this._findRoom(window, height);
		this.isReady = true;
		this.kind.appear(window);
	}
	/** What it doesn't cover may have come or moved since. */
	giveWay(): void {
		const window = this.live;
		const isInTheWay = (rect: Rect) => window && overlap(rect, window.bounds);
		if (window && this.isReady && this.kind.findKeptFree?.().some(isInTheWay)) this._findRoom(window);
	}
	/** Below the notices that stand there already. */
	private _findRoom(window: ShellWindow, wantedHeight = 0): void {
		const { manager, shell } = this.ctx;
		const { bounds } = window;
		const others = NOTICES.flatMap((field) => {
			const other = manager[field];
			return other && other !== window && other.isVisible ? [other.bounds] : [];
		});
		const height = Math.min(Math.max(wantedHeight, bounds.height), MAX_HEIGHT);
		const keptFree = this.kind.findKeptFree?.() ?? [];
		others.push(...keptFree.filter((rect) => overlap(rect, { ...bounds, height })));
		const place = placeBelow({ ...bounds, height }, others, -CARD_GAP_PX, shell.screen.primary().workArea);
		if (!isSameRect(place, bounds)) window.setBounds(place);
	}

	dismiss(): void {
		const window = this.live;
		this.data = null;
		this.isReady = false;
		window?.destroy();
	}

	/** Takes away what nobody has answered. Its page lives on for a moment: a click just before still counts. */
	expireAfter(delayMs: number, onExpired?: () => void): void {
		this.after(delayMs, () => {
			this.live?.hide();
			this.after(LAST_ANSWER_MS, () => {
				onExpired?.();
				this.dismiss();
			});
		});
	}

	/** Only if the notice that is open now is open then, too. */
	after(delayMs: number, act: () => void): void {
		const window = this.live;
		setTimeout(() => {
			if (window && this.live === window) act();
		}, delayMs);
	}
}
