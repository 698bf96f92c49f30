/*
 * Defines the two D-Bus objects behind a tray icon: the item with its picture and texts, and the
 * menu as a tree that the host fetches. The classes hold the values, and the `configureMembers`
 * calls tell the library which members to publish and with which signatures. Changes go out as
 * signals, after which the host reads the new state itself. Clicks come back as method calls: on
 * the item they go to `onActivate`, on the menu to the node with the given id.
 */
import { DBusError, Variant } from "@jellybrick/dbus-next";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { findNode, type MenuNode } from "./menuNodes.ts";
import { BusInterface } from "./sessionBus.ts";

/** Width, height, and pixels as alpha, red, green, blue. */
export type Pixmap = [width: number, height: number, argb: Buffer];
/**
 * Children are wrapped in variants because a D-Bus signature can't describe a type that contains
 * itself.
 */
type LayoutNode = [id: number, properties: Record<string, Variant>, children: Variant[]];

export const MENU_PATH = "/MenuBar";
const read = (signature: string) => ({ signature, access: "read" as const });
const method = (inSignature: string, outSignature = "") => ({ inSignature, outSignature });

/** The icon as the tray's host sees it (StatusNotifierItem). */
export class TrayItem extends BusInterface {
	/**
	 * The host reads these fields under their own names, so each must agree in name and type with
	 * its entry in `configureMembers` below.
	 */
	readonly Category = "ApplicationStatus";
	readonly Status = "Active";
	readonly WindowId = 0;
	readonly IconName = "";
	readonly ItemIsMenu = false;
	readonly Menu = MENU_PATH;
	IconPixmap: Pixmap[] = [];
	toolTip = "";

	constructor(
		readonly Id: string,
		readonly Title: string,
		private readonly onActivate: () => void,
	) {
		super("org.kde.StatusNotifierItem");
	}
	/**
	 * In order: icon name, icon pictures, title and description. The text goes in as the title.
	 */
	get ToolTip(): [string, Pixmap[], string, string] {
		return ["", [], this.toolTip, ""];
	}
	Activate(): void {
		this.onActivate();
	}
	SecondaryActivate(): void {
		this.onActivate();
	}
	ContextMenu(): void {} // the host draws the menu itself
	Scroll(): void {}
	/**
	 * Empty on purpose: `configureMembers` lists it as a signal, and the library sends that signal
	 * when the method is called.
	 */
	NewIcon(): void {}
	NewToolTip(): void {}
}
TrayItem.configureMembers({
	properties: {
		Category: read("s"),
		Id: read("s"),
		Title: read("s"),
		Status: read("s"),
		WindowId: read("i"),
		IconName: read("s"),
		IconPixmap: read("a(iiay)"),
		ToolTip: read("(sa(iiay)ss)"),
		ItemIsMenu: read("b"),
		Menu: read("o"),
	},
	methods: {
		Activate: method("ii"),
		SecondaryActivate: method("ii"),
		ContextMenu: method("ii"),
		Scroll: method("is"),
	},
	signals: { NewIcon: { signature: "" }, NewToolTip: { signature: "" } },
});

/** The icon's menu (com.canonical.dbusmenu). */
export class TrayMenuObject extends BusInterface {
	readonly Version = 3;
	readonly Status = "normal";
	readonly TextDirection = "ltr";
	readonly IconThemePath: string[] = [];
	/**
	 * Id 0 stands for the root in this protocol. Until the first `replace`, a host that asks gets
	 * an empty menu.
	 */
	private root: MenuNode = { id: 0, properties: {}, children: [] };
	private revision = 1;

	constructor(private readonly log: Log) {
		super("com.canonical.dbusmenu");
	}
	replace(root: MenuNode): void {
		this.root = root;
		// Raised before the signal, which reports it: the first `replace` announces revision 2.
		this.revision++;
		this.LayoutUpdated();
	}
	GetLayout(parentId: number, depth: number): [number, LayoutNode] {
		return [this.revision, layoutOf(this._find(parentId), depth)];
	}
	/**
	 * Ids that are no longer in the menu are left out, so that one outdated id doesn't fail the
	 * whole request. `GetLayout` and `GetProperty` answer an unknown id with an error.
	 */
	GetGroupProperties(ids: number[]): [number, Record<string, Variant>][] {
		const known = ids.map((id) => findNode(this.root, id)).filter((node) => node !== null);
		return known.map((node) => [node.id, node.properties]);
	}
	GetProperty(id: number, name: string): Variant {
		return this._find(id).properties[name] ?? new Variant("s", "");
	}
	Event(id: number, event: string): void {
		// An item of an older menu is gone: nothing happens.
		if (event === "clicked")
			inBackground(this.log, "A tray menu item", () => findNode(this.root, id)?.click?.());
	}
	/**
	 * Handles the events in the order given and returns the ids that the menu doesn't contain.
	 */
	EventGroup(events: [number, string, Variant, number][]): number[] {
		for (const [id, event] of events) this.Event(id, event);
		return events.map(([id]) => id).filter((id) => !findNode(this.root, id));
	}
	/**
	 * No update is needed before the menu opens, because `replace` has already announced each
	 * change.
	 */
	AboutToShow(): boolean {
		return false;
	}
	AboutToShowGroup(): [number[], number[]] {
		return [[], []];
	}
	LayoutUpdated(): [number, number] {
		// What a signal method returns becomes the signal's content: the revision, and 0 for the
		// root, meaning that the whole tree may have changed.
		return [this.revision, 0];
	}
	private _find(id: number): MenuNode {
		const node = findNode(this.root, id);
		if (!node) throw new DBusError("org.freedesktop.DBus.Error.InvalidArgs", `There is no menu item ${id}`);
		return node;
	}
}
TrayMenuObject.configureMembers({
	properties: {
		Version: read("u"),
		Status: read("s"),
		TextDirection: read("s"),
		IconThemePath: read("as"),
	},
	methods: {
		GetLayout: method("iias", "u(ia{sv}av)"),
		GetGroupProperties: method("aias", "a(ia{sv})"),
		GetProperty: method("is", "v"),
		Event: method("isvu"),
		EventGroup: method("a(isvu)", "ai"),
		AboutToShow: method("i", "b"),
		AboutToShowGroup: method("ai", "aiai"),
	},
	signals: { LayoutUpdated: { signature: "ui" } },
});

/** `depth` levels below the node, all of them for -1. */
function layoutOf(node: MenuNode, depth: number): LayoutNode {
	// Depth 1 gives the children at depth 0, which come without their own. From -1 the count goes
	// to -2 and -3 and misses 0, so that the recursion ends at the items without children.
	const children = depth === 0 ? [] : node.children;
	return [
		node.id,
		node.properties,
		children.map((child) => new Variant("(ia{sv}av)", layoutOf(child, depth - 1))),
	];
}
