import type { TFunction } from "i18next";
import type { PasteToolsResult } from "#types/platform.ts";
import type { PasteKeys } from "./linuxPasteTarget.ts";
import type { LinuxSessionInfo } from "./linuxSession.ts";

/** Programs of the system that press keys in other applications. */
type PasteTool = "xdotool" | "wtype" | "ydotool";
/** `ydotool` counts only while its daemon runs. */
export type UsableTools = Record<PasteTool, boolean>;
export interface FailedAttempt {
	tool: string;
	args: string[];
	error: string;
}

const findPasteTools = (session: LinuxSessionInfo, usable: UsableTools): PasteTool[] => {
	const isEligible: UsableTools = {
		wtype: session.isWlroots,
		xdotool: !session.isWayland || session.xwaylandAvailable,
		ydotool: true,
	};
	return (["wtype", "xdotool", "ydotool"] as const).filter((tool) => usable[tool] && isEligible[tool]);
};

/** In the order in which a paste tries them: `xdotool` reaches only part of the windows on GNOME and KDE. */
export function orderPasteTools(session: LinuxSessionInfo, usable: UsableTools): PasteTool[] {
	const tools = findPasteTools(session, usable);
	return session.isWayland && !session.isWlroots ? tools.reverse() : tools;
}

// Numbers of the kernel: 29 left Ctrl, 42 left Shift, 47 V, 110 Insert; 1 presses, 0 releases.
const YDOTOOL_CODES: Record<PasteKeys, string> = {
	"shift+Insert": "42:1 110:1 110:0 42:0",
	"ctrl+shift+v": "29:1 42:1 47:1 47:0 42:0 29:0",
	"ctrl+v": "29:1 47:1 47:0 29:0",
};
const WTYPE_ARGUMENTS: Record<PasteKeys, string> = {
	"shift+Insert": "-M shift -k Insert -m shift",
	"ctrl+shift+v": "-M ctrl -M shift -k v -m shift -m ctrl",
	"ctrl+v": "-M ctrl -k v -m ctrl",
};
export const focusArguments = (windowId: number | null): string[] =>
	windowId === null ? [] : ["windowactivate", "--sync", String(windowId)];

export function pasteToolArguments(
	tool: PasteTool,
	{ pasteKeys, windowId }: { pasteKeys: PasteKeys; windowId: number | null },
	{ isYdotoolLegacy }: { isYdotoolLegacy: boolean },
): string[] {
	if (tool === "wtype") return WTYPE_ARGUMENTS[pasteKeys].split(" ");
	if (tool === "xdotool") return [...focusArguments(windowId), "key", pasteKeys];
	return ["key", ...(isYdotoolLegacy ? [pasteKeys] : YDOTOOL_CODES[pasteKeys].split(" "))];
}

interface LinuxPasteFacts {
	session: LinuxSessionInfo;
	usable: UsableTools;
	hasNativeBinary: boolean;
	hasUinput: boolean;
}

/** What this machine offers, and what would make it better. */
export function describePasteTools(facts: LinuxPasteFacts): PasteToolsResult {
	const { session, usable, hasNativeBinary, hasUinput } = facts;
	const { isWayland, xwaylandAvailable, isWlroots } = session;
	const tools = findPasteTools(session, usable);
	const isNativeUsable = hasNativeBinary && (!isWayland || hasUinput || xwaylandAvailable);
	const nativeMethod = isWayland && hasUinput ? "uinput" : "xtest";
	const available = isNativeUsable || tools.length > 0;
	const needsGroup = isWayland && hasNativeBinary && !hasUinput && tools.length === 0;
	const recommendedInstall = !available
		? isWlroots
			? "wtype"
			: "xdotool"
		: needsGroup
			? "usermod -aG input $USER"
			: undefined;
	return {
		platform: "linux",
		available,
		method: isNativeUsable ? nativeMethod : (tools[0] ?? null),
		requiresPermission: false,
		isWayland,
		xwaylandAvailable,
		hasNativeBinary,
		hasUinput,
		tools,
		...(recommendedInstall && { recommendedInstall }),
	};
}

function explainFailure(session: LinuxSessionInfo, usable: UsableTools, isInX11: boolean) {
	const { isWayland, xwaylandAvailable, isGnome, isKde, isWlroots } = session;
	if (!isWayland) return "x11";
	if (!isInX11 && (isGnome || isKde)) return "failed"; // whatever else is installed would not reach the window
	if (isGnome || isKde) {
		if (!xwaylandAvailable && !usable.ydotool) return "noXwayland";
		if (!usable.xdotool && !usable.ydotool) return "noTools";
	} else if (!isWlroots) return "wayland";
	else if (!usable.wtype && !usable.xdotool && !usable.ydotool) return "noWtype";
	return "failed";
}

export function describePasteFailure(
	session: LinuxSessionInfo,
	{ usable, hasYdotool, isInX11 = true }: { usable: UsableTools; hasYdotool: boolean; isInX11?: boolean },
	attempts: readonly FailedAttempt[],
	t: TFunction,
): string {
	const parts: string[] = [t(`pasting.linux.${explainFailure(session, usable, isInX11)}`)];
	if (hasYdotool && !usable.ydotool) parts.push(t("pasting.linux.daemonStopped"));
	const tried = attempts.map(({ tool, error }) => `${tool} (${error})`).join(", ");
	if (tried) parts.push(t("pasting.linux.attempts", { attempts: tried }));
	return parts.join("\n\n");
}
