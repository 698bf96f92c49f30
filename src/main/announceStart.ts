import { setTimeout as pause } from "node:timers/promises";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { terminal } from "#helpers/app/terminal.ts";
import { toPlatform } from "#utils/app/staticCapabilities.ts";
import { formatHotkeyLabelForPlatform } from "#utils/hotkeys/hotkeyLabels.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { describeReadiness } from "#utils/speech/speechReadiness.ts";
import type { Managers } from "./managers.ts";

const POLL_MS = 1000;
/** What hasn't come within the first looks may take an hour, or somebody's choice. */
const FIRST_LOOKS = 60;
const LATER_POLL_MS = 10_000;
/** Desktops take their time to hand out a key. */
const HOTKEY_LIMIT_MS = 10_000;

type Needs = {
	hotkeyManager: Pick<Managers["hotkeyManager"], "getActiveHotkey">;
	speechReadiness: Pick<Managers["speechReadiness"], "look">;
};

/** The last lines of a start in a terminal: what speech still waits for, and in the end the key to press. */
export async function announceStart(
	{ hotkeyManager, speechReadiness }: Needs,
	pollMs = POLL_MS,
): Promise<void> {
	const wait = () => pause(pollMs, undefined, { ref: false });
	const deadline = performance.now() + HOTKEY_LIMIT_MS;
	while (hotkeyManager.getActiveHotkey() === null && performance.now() < deadline) await wait();

	let told = "";
	for (let looks = 1; ; looks++) {
		const readiness = await speechReadiness.look();
		const words = describeReadiness(readiness, i18nMain.t);
		if (!words) break;
		const kind = readiness.state === "missing" ? readiness.what + readiness.reason : readiness.state;
		if (kind !== told) terminal.log(joinSentences(words.title, words.description));
		told = kind;
		await (looks < FIRST_LOOKS ? wait() : pause(LATER_POLL_MS, undefined, { ref: false }));
	}
	const hotkey = hotkeyManager.getActiveHotkey();
	const label = hotkey && formatHotkeyLabelForPlatform(hotkey, toPlatform(process.platform));
	terminal.log(label ? i18nMain.t("startup.ready", { hotkey: label }) : i18nMain.t("startup.noHotkey"));
}
