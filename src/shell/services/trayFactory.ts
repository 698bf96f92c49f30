/*
 * Puts an icon with a menu into the desktop's tray over D-Bus. The factory follows the watcher,
 * the service that icons register with, and asks it whether a host is there to draw them.
 * `TrayIcon` owns the two exported objects and offers them again on each new connection.
 * Registration happens when both an icon and the watcher are there, whichever comes first:
 * `create` covers one order, the `watchName` listener the other.
 */
import { type MessageBus, Variant } from "@jellybrick/dbus-next";
import { Emitter } from "#shell/browser/emitter.ts";
import { decodePng } from "#shell/pictures/decodePng.ts";
import { scaleIcon } from "#shell/pictures/scaleIcon.ts";
import type { ShellImage, ShellTray, ShellTrayFactory } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { menuNodes } from "./menuNodes.ts";
import type { SessionBus } from "./sessionBus.ts";
import { MENU_PATH, type Pixmap, TrayItem, TrayMenuObject } from "./trayObjects.ts";

const ITEM_PATH = "/StatusNotifierItem";
const WATCHER = "org.kde.StatusNotifierWatcher";
const WATCHER_OBJECT = { destination: WATCHER, path: "/StatusNotifierWatcher" };
const ICON_SIDES = [22, 44];

interface TrayDeps {
	platform: string;
	bus: SessionBus;
	log: Log;
	/** How hosts tell applications apart, and what they call ours. */
	id: string;
	title: string;
}

export function createTrayFactory(deps: TrayDeps): ShellTrayFactory {
	const { bus, log } = deps;
	const changes = new Emitter<{ availability: [boolean] }>((error) =>
		log.error("A tray listener failed", error),
	);
	// Kept apart from `isAvailable`, because a watcher can run without any host that draws icons.
	let hasWatcher = false;
	let isAvailable = false;
	let current: TrayIcon | null = null;

	const setAvailable = (isThere: boolean) => {
		if (isThere === isAvailable) return;
		isAvailable = isThere;
		changes.emit("availability", isThere);
	};
	const askForHost = async () => {
		const [hasHost] = await bus.call({
			...WATCHER_OBJECT,
			interface: "org.freedesktop.DBus.Properties",
			member: "Get",
			signature: "ss",
			body: [WATCHER, "IsStatusNotifierHostRegistered"],
		});
		// The watcher may have gone while the answer was on its way; `hasWatcher` keeps such an
		// answer from turning the tray on again.
		setAvailable(hasWatcher && hasHost instanceof Variant && hasHost.value === true);
	};
	const lookForHost = () => inBackground(log, "Looking for a tray", askForHost);
	// When the watcher changes owner, `watchName` reports false and then true. The new one knows
	// no icons, so the current one registers again.
	bus.watchName(WATCHER, (isThere) => {
		hasWatcher = isThere;
		if (!isThere) return setAvailable(false);
		lookForHost();
		current?.register();
	});
	// Both signals lead to a new question instead of an assumed answer: after one host has left,
	// another may remain.
	for (const member of ["StatusNotifierHostRegistered", "StatusNotifierHostUnregistered"]) {
		bus.onSignal({ sender: WATCHER, interface: WATCHER, member }, lookForHost);
	}

	return {
		isAvailable: () => isAvailable,
		onAvailabilityChange: (listener) => changes.on("availability", listener),
		create: async (image) => {
			if (deps.platform !== "linux") throw new Error("There is no tray on this system");
			if (current) throw new Error("The tray icon is there already");
			const icon = new TrayIcon(deps, () => {
				current = null;
			});
			// The picture is set before registration, so that a host that reads the item at once
			// finds it.
			icon.setImage(image);
			current = icon;
			if (hasWatcher) icon.register();
			return icon;
		},
	};
}

class TrayIcon implements ShellTray {
	private readonly events: Emitter<{ click: []; destroyed: [] }>;
	private readonly item: TrayItem;
	private readonly menu: TrayMenuObject;
	/**
	 * The process id keeps running instances apart: process 4321 asks for
	 * `org.kde.StatusNotifierItem-4321-1`.
	 */
	private readonly name = `org.kde.StatusNotifierItem-${process.pid}-1`;
	private readonly forget: () => void;
	private exportedOn: MessageBus | null = null;
	private nextId = 1;

	constructor(
		private readonly deps: TrayDeps,
		private readonly onDestroyed: () => void,
	) {
		this.events = new Emitter((error) => deps.log.error("A tray listener failed", error));
		this.menu = new TrayMenuObject(deps.log);
		this.item = new TrayItem(deps.id, deps.title, () => this.events.emit("click"));
		// With an open bus the first listener runs right here, inside the constructor, so `item`
		// and `menu` must exist before this line.
		this.forget = deps.bus.whenConnected(
			(bus) => {
				bus.export(ITEM_PATH, this.item);
				bus.export(MENU_PATH, this.menu);
				this.exportedOn = bus;
				// Not awaited: messages keep their order, so that the name is ours before the host hears of it.
				inBackground(deps.log, "Naming the tray icon", bus.requestName(this.name));
			},
			() => this._withdraw(),
		);
	}

	register(): void {
		const registered = this.deps.bus.call({
			...WATCHER_OBJECT,
			interface: WATCHER,
			member: "RegisterStatusNotifierItem",
			signature: "s",
			body: [this.name],
		});
		inBackground(this.deps.log, "Showing the tray icon", registered);
	}
	setImage(image: ShellImage): void {
		const picture = decodePng(image.png);
		// One entry for each size, from which the host can choose. At four bytes a pixel, side 22
		// takes 1936 bytes and side 44 takes 7744.
		this.item.IconPixmap = ICON_SIDES.map((side): Pixmap => [side, side, scaleIcon(picture, side)]);
		// The signal carries no picture; the host reads `IconPixmap` again, so the new value must
		// be in place first.
		this.item.NewIcon();
	}
	setToolTip(text: string): void {
		this.item.toolTip = text;
		this.item.NewToolTip();
	}
	setMenu(items: Parameters<ShellTray["setMenu"]>[0]): void {
		const { root, nextId } = menuNodes(items, this.nextId);
		// Numbering goes on from the previous menu, so that a late click on an old item doesn't
		// hit a new one with the same id.
		this.nextId = nextId;
		this.menu.replace(root);
	}
	on(event: "click" | "destroyed", listener: () => void) {
		return this.events.on(event, listener);
	}
	destroy(): void {
		// Read before `_withdraw` sets it to null. `forget` comes before the withdrawal too, so
		// that later connections don't export a destroyed icon.
		const bus = this.exportedOn;
		if (bus) inBackground(this.deps.log, "Taking the tray icon away", bus.releaseName(this.name));
		this.forget();
		this._withdraw();
		this.onDestroyed();
		this.events.emit("destroyed");
		this.events.clear("destroyed");
	}
	/**
	 * Runs on loss of the bus as well as on `destroy`. Once `exportedOn` is null, another run does
	 * nothing.
	 */
	private _withdraw(): void {
		this.exportedOn?.unexport(ITEM_PATH, this.item);
		this.exportedOn?.unexport(MENU_PATH, this.menu);
		this.exportedOn = null;
	}
}
