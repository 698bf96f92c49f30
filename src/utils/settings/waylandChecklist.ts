/*
 * Builds the rows of a setup list from one status report. Each row names the status field that
 * decides it, its texts and the steps that help; whether it is met is filled in at the end for all
 * rows alike. The clipboard tool joins the list on KDE only.
 */
import type { ParseKeys } from "i18next";
import { type GuideStep, PASTE_GUIDES } from "#config/pasteGuides.ts";
import type { YdotoolStatus } from "#types/diagnostics.ts";

const text = "settingsPage.general.waylandPaste";

export interface WaylandChecklistItem {
	/**
	 * Also looked up in the status to fill `ok`, so it has to be the field that says whether the
	 * need is met.
	 */
	key: keyof YdotoolStatus;
	/** A program's or device's own name, or the text that names it. */
	name: string | { text: ParseKeys };
	ok: boolean;
	desc: ParseKeys;
	/** What is odd about it. */
	note?: ParseKeys;
	steps: readonly GuideStep[];
}

/** What pasting on Wayland needs of this machine, in the order in which it is set up. */
export function waylandChecklist(status: YdotoolStatus): WaylandChecklistItem[] {
	// An existing rule changes both the note and the steps: it is reloaded instead of written
	// again.
	const { hasUinput, hasUdevRule } = status;
	const items: Omit<WaylandChecklistItem, "ok">[] = [
		{ key: "hasYdotool", name: "ydotool", desc: `${text}.ydotoolDesc`, steps: PASTE_GUIDES.ydotool },
		{ key: "hasYdotoold", name: "ydotoold", desc: `${text}.ydotooldDesc`, steps: PASTE_GUIDES.ydotoold },
		{
			key: "hasUinput",
			name: "/dev/uinput",
			desc: `${text}.uinputDesc`,
			note: hasUinput ? undefined : `${text}.${hasUdevRule ? "uinputRuleFound" : "uinputRuleMissing"}`,
			steps: PASTE_GUIDES[hasUdevRule ? "uinputReload" : "uinputRule"],
		},
		{
			key: "hasGroup",
			name: { text: `${text}.inputGroup` },
			desc: `${text}.inputGroupDesc`,
			steps: PASTE_GUIDES.group,
		},
		{
			key: "hasService",
			name: { text: `${text}.service` },
			desc: `${text}.serviceDesc`,
			steps: PASTE_GUIDES.service,
		},
		{
			key: "daemonRunning",
			name: { text: `${text}.daemon` },
			desc: `${text}.daemonDesc`,
			steps: PASTE_GUIDES.daemon,
		},
	];
	const xclip = {
		key: "hasXclip",
		name: "xclip",
		desc: `${text}.xclipDesc`,
		steps: PASTE_GUIDES.xclip,
	} as const;
	// Either clipboard tool will do: with `hasXsel` the xclip row is met even if xclip is missing.
	return [...items, ...(status.isKde ? [xclip] : [])].map((item) => ({
		...item,
		ok: status[item.key] || (item.key === "hasXclip" && status.hasXsel),
	}));
}
