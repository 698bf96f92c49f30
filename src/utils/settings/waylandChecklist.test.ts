/*
 * Starts from a status that meets every need, changes a field or two and looks at which items are
 * then left open.
 */
import { expect, test } from "vitest";
import type { YdotoolStatus } from "#types/diagnostics.ts";
import { waylandChecklist } from "./waylandChecklist.ts";

const met = { hasYdotool: true, hasYdotoold: true, hasUinput: true, hasGroup: true, hasService: true };
/**
 * Fields left out, such as `isKde` and `hasUdevRule`, are undefined and count as false.
 */
const ready = { ...met, daemonRunning: true } as YdotoolStatus;
/**
 * Boils each open item down to its key, the last part of its note's key and the number of its
 * steps.
 */
const missing = (change: Partial<YdotoolStatus>) =>
	waylandChecklist({ ...ready, ...change })
		.filter(({ ok }) => !ok)
		.map(({ key, note, steps }) => [key, note?.split(".").at(-1), steps.length]);

test.each([
	["everything there", {}, []],
	["the device closed without a rule", { hasUinput: false }, [["hasUinput", "uinputRuleMissing", 2]]],
	["a daemon that stands still", { daemonRunning: false }, [["daemonRunning", undefined, 2]]],
	["KDE without a clipboard tool", { isKde: true }, [["hasXclip", undefined, 1]]],
	["KDE with the other clipboard tool", { isKde: true, hasXsel: true }, []],
])("%s", (_case, change, items) => {
	expect(missing(change)).toEqual(items);
});

test("a rule that is there isn't written again", () => {
	const item = waylandChecklist({ ...ready, hasUinput: false, hasUdevRule: true }).find(({ ok }) => !ok);
	expect(item?.note).toContain("uinputRuleFound");
	expect(JSON.stringify(item?.steps)).not.toContain("70-uinput.rules");
});
