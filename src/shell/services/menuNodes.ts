import { Variant } from "@jellybrick/dbus-next";
import type { MenuItem } from "#types/shell.ts";
import { parseAccelerator } from "./accelerators.ts";

export interface MenuNode {
	id: number;
	properties: Record<string, Variant>;
	children: MenuNode[];
	click?: () => void;
}

/** Names of the X server's keys, which hosts look up. */
const KEY_NAMES: Record<string, string> = {
	"+": "plus",
	"-": "minus",
	",": "comma",
	".": "period",
	"/": "slash",
};

/** The menu as hosts ask for it. Ids go on from `firstId`, so that a late click can't hit an item of a newer menu. */
export function menuNodes(items: MenuItem[], firstId: number): { root: MenuNode; nextId: number } {
	let nextId = firstId;
	const node = (item: MenuItem): MenuNode => ({
		id: nextId++,
		properties: propertiesOf(item),
		children: (item.submenu ?? []).map(node),
		...(item.click && item.isEnabled !== false && { click: item.click }),
	});
	const children = items.map(node);
	return {
		root: { id: 0, properties: { "children-display": new Variant("s", "submenu") }, children },
		nextId,
	};
}

function propertiesOf(item: MenuItem): Record<string, Variant> {
	if (item.type === "separator") return { type: new Variant("s", "separator") };
	const properties: Record<string, Variant> = {
		label: new Variant("s", (item.label ?? "").replaceAll("_", "__")), // a single one marks the access key
		enabled: new Variant("b", item.isEnabled !== false),
	};
	if (item.type === "radio" || item.type === "checkbox") {
		properties["toggle-type"] = new Variant("s", item.type === "radio" ? "radio" : "checkmark");
		properties["toggle-state"] = new Variant("i", item.isChecked ? 1 : 0);
	}
	if (item.submenu) properties["children-display"] = new Variant("s", "submenu");
	const accelerator = parseAccelerator(item.accelerator ?? "", "linux");
	if (accelerator) {
		const key = KEY_NAMES[accelerator.key] ?? accelerator.key;
		properties.shortcut = new Variant("aas", [[...accelerator.modifiers, key]]);
	}
	return properties;
}

export function findNode(node: MenuNode, id: number): MenuNode | null {
	if (node.id === id) return node;
	for (const child of node.children) {
		const found = findNode(child, id);
		if (found) return found;
	}
	return null;
}
