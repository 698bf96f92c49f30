import { CALL_DETECTION_APPS, type CallDetectionApp } from "#config/callDetectionApps.ts";

/** So long nobody is asked again. */
export const DISMISS_COOLDOWN_MS = 300_000;

/** By a macOS bundle id, or by the name or path of a Windows program. */
export function resolveCallApp(identity: string): CallDetectionApp | null {
	const name = identity.trim().toLowerCase();
	const file = name.split(/[\\/]/).at(-1) ?? "";
	const isOf = ({ bundleIds, exeNames }: CallDetectionApp) =>
		bundleIds.some((id) => name === id || name.startsWith(`${id}.`)) || exeNames.includes(file);
	return CALL_DETECTION_APPS.find(isOf) ?? null;
}

export type MicListenerEvent =
	{ type: "start"; pid: number; identity: string } | { type: "stop"; pid: number };

/** What a listener says of the programs that use the microphone. A line without a program says nothing. */
export function parseMicListenerLine(line: string): MicListenerEvent | null {
	const [, pid, identity] = /^MIC_START\s+(\d+)\s+(.+)$/.exec(line.trim()) ?? [];
	if (pid && identity) return { type: "start", pid: Number(pid), identity };
	const [, ended] = /^MIC_STOP\s+(\d+)$/.exec(line.trim()) ?? [];
	return ended ? { type: "stop", pid: Number(ended) } : null;
}

interface CallInput {
	signedIn: boolean;
	lastDismissedAt: number | null;
	now: number;
}
/** Whether a call may be offered to be recorded. The first matching line wins. */
export function resolveCallDetection({ signedIn, lastDismissedAt, now }: CallInput) {
	if (!signedIn) return "signedOut";
	const elapsed = lastDismissedAt === null ? -1 : now - lastDismissedAt; // below 0 when the clock was set back
	return elapsed >= 0 && elapsed < DISMISS_COOLDOWN_MS ? "cooldown" : "allowed";
}
