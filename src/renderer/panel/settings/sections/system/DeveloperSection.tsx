/*
 * Shows whether debug logging is on and lets the user switch it. The state is read through the
 * bridge on mount and again after a switch, so the toggle follows what the bridge reports and not
 * the click itself. While logging is on, the log's path, a button for its folder and the advice on
 * sharing are added below. Failed reads and both outcomes of a switch are told by toasts.
 */
import { FolderOpen, TriangleAlert } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { CopyableSnippet } from "#renderer/ui/CopyableSnippet.tsx";
import { Dot } from "#renderer/ui/Marks.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { Toggle } from "#renderer/ui/Toggle.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { DebugState } from "#types/diagnostics.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { useOpener } from "./useOpener.ts";

const text = "developerSection";
/**
 * Each entry is the last part of a translation key under `whatGetsLogged.items`, so a new one
 * needs its text there too. The list is shown whether logging is on or off.
 */
const LOGGED = [
	"audioProcessing",
	"apiRequests",
	"ffmpegOperations",
	"systemDiagnostics",
	"transcriptionPipeline",
	"errorDetails",
] as const;

/** A log for reports of problems. */
export function DeveloperSection() {
	const { t } = useTranslation();
	const { toast } = useToast();
	const open = useOpener();
	const [state, setState] = useState<DebugState | null>(null);
	// Busy from the start: the toggle can't be trusted before the first `read` has ended, which
	// clears this.
	const [isBusy, setIsBusy] = useState(true);
	// Before the first answer, and after a first read that failed, the state is null and counts as
	// off.
	const isOn = state?.enabled ?? false;

	// The ending of the name picks the colour: "updateFailed" is destructive, "debugEnabled" is a
	// success. A new failure has to end in "Failed" as well. It is memoised because `read`, and
	// through it the effect on mount, depend on it.
	const say = useCallback(
		(what: "loadFailed" | "debugEnabled" | "debugDisabled" | "updateFailed") =>
			toast({
				title: t(`${text}.toasts.${what}.title`),
				description: t(`${text}.toasts.${what}.description`),
				variant: what.endsWith("Failed") ? "destructive" : "success",
			}),
		[t, toast],
	);
	// Catches a failed request itself, so `change` can await it and still get to its own toast.
	// After a failure the last known state stays on screen.
	const read = useCallback(async () => {
		try {
			setState(await bridge.getDebugState());
		} catch (error) {
			logger.error("Failed to load debug state", error, "developer");
			say("loadFailed");
		} finally {
			setIsBusy(false);
		}
	}, [say]);
	useEffect(() => inBackground(logger, "Reading the debug state", read), [read]);

	const change = async (next: boolean) => {
		setIsBusy(true);
		const { success } = await settle(bridge.setDebugLogging(next));
		// Read again even if the switch failed, since the toggle shows `state` and `read` is what
		// ends the busy mark set above. Should this read fail too, its toast comes before the one
		// for the switch.
		await read();
		say(success ? (next ? "debugEnabled" : "debugDisabled") : "updateFailed");
	};
	return (
		<>
			<SettingGroup id="settings-developer" title={t(`${text}.title`)} description={t(`${text}.description`)}>
				<SettingRow
					label={
						<span className="inline-flex items-center gap-2">
							{t(`${text}.debugMode.label`)}
							<Dot tone={isOn ? "success" : "plain"} />
						</span>
					}
					description={t(`${text}.debugMode.${isOn ? "enabledDescription" : "disabledDescription"}`)}
				>
					<Toggle checked={isOn} isBusy={isBusy} onChange={(next) => void change(next)} />
				</SettingRow>
				{isOn && (
					<div className="grid gap-2 border-t border-border px-4 py-3">
						{state?.logPath && <CopyableSnippet label={t(`${text}.currentLogFile`)} code={state.logPath} />}
						<Button
							icon={FolderOpen}
							onClick={() =>
								void open(bridge.openLogsFolder(), {
									title: t(`${text}.toasts.openLogsFailed.title`),
									description: t(`${text}.toasts.openLogsFailed.description`),
								})
							}
						>
							{t(`${text}.openLogsFolder`)}
						</Button>
					</div>
				)}
			</SettingGroup>
			<SettingGroup title={t(`${text}.whatGetsLogged.title`)}>
				<ul className="list-disc columns-2 py-3 ps-8 pe-4 text-sm leading-6 marker:text-faint @max-[800px]/settings:columns-1">
					{LOGGED.map((item) => (
						<li key={item}>{t(`${text}.whatGetsLogged.items.${item}`)}</li>
					))}
				</ul>
			</SettingGroup>
			{isOn && <SharingLogs />}
		</>
	);
}

/**
 * The steps are the keys "0" to "2" in the translations; a fourth one has to be added to the array
 * too.
 */
function SharingLogs() {
	const { t } = useTranslation();
	return (
		<>
			<Banner icon={TriangleAlert} tone="warning" className="mt-3 mb-6">
				<b className="font-semibold">{t(`${text}.performanceNote.label`)}</b>{" "}
				{t(`${text}.performanceNote.description`)}
			</Banner>
			<SettingGroup title={t(`${text}.sharing.title`)}>
				<ol className="list-decimal py-2.5 ps-9 pe-4 leading-6.5 marker:text-faint">
					{(["0", "1", "2"] as const).map((step) => (
						<li key={step}>{t(`${text}.sharing.steps.${step}`)}</li>
					))}
				</ol>
				<p className="border-t border-border px-4 py-2.5 text-sm text-muted">{t(`${text}.sharing.footer`)}</p>
			</SettingGroup>
		</>
	);
}
