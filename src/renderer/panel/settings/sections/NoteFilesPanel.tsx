/*
 * Switches the Markdown copies of notes on or off, moves their folder and rebuilds them. All three
 * actions go through one helper, which sends the request under the shared key "noteFiles", shows a
 * toast if it fails and returns whether it succeeded. The settings store is written only after
 * such a success, so the switch and the path on show don't run ahead of what the bridge has
 * accepted.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsPage } from "#renderer/panel/settings/settingsPageState.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { SettingGroup, SettingRow, ToggleRow } from "#renderer/ui/Rows.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { Outcome } from "#types/result.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";

/** Copies of all notes as Markdown files. */
export function NoteFilesPanel() {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { run, running } = useSettingsPage();
	// One key covers all three actions: while one runs, the switch and the rebuild button are busy
	// and the folder button ignores clicks.
	const isBusy = running.includes("noteFiles");
	const noteFilesEnabled = useSettingsStore((state) => state.noteFilesEnabled);
	const noteFilesPath = useSettingsStore((state) => state.noteFilesPath);
	const { setNoteFilesEnabled, setNoteFilesPath } = getSettings();
	// The dots stand until the bridge has answered, and are seen only while no folder of the
	// user's own is stored.
	const [defaultPath, setDefaultPath] = useState("...");
	useEffect(() => {
		inBackground(logger, "The folder of note files", async () =>
			setDefaultPath(await bridge.noteFilesGetDefaultPath()),
		);
	}, []);
	const ask = async (
		request: () => Promise<Outcome>,
		failure: "failed" | "rebuildError.title" = "failed",
	): Promise<boolean> => {
		const { success, error } = await run("noteFiles", () => settle(request()));
		if (!success) {
			// The request's own error goes first; the general text steps in only when there is
			// none. The title comes from the caller.
			const description = error ?? t("settings.noteFiles.rebuildError.description");
			toast({ title: t(`settings.noteFiles.${failure}`), description, variant: "destructive" });
		}
		return success;
	};
	const toggle = async (isOn: boolean) => {
		// With no folder stored, undefined is sent in place of a path, and the row below then
		// shows the default one.
		if (await ask(() => bridge.noteFilesSetEnabled(isOn, noteFilesPath || undefined)))
			setNoteFilesEnabled(isOn);
	};
	const changePath = async () => {
		const path = (await bridge.noteFilesPickFolder())?.path;
		// Without a path from the picker nothing is requested, stored or reported.
		if (path && (await ask(() => bridge.noteFilesSetPath(path)))) setNoteFilesPath(path);
	};
	const rebuild = async () => {
		if (await ask(bridge.noteFilesRebuild, "rebuildError.title"))
			toast({ title: t("settings.noteFiles.rebuild"), description: t("common.done"), variant: "success" });
	};
	return (
		<SettingGroup id="settings-note-files" title={t("settings.noteFiles.title")}>
			<ToggleRow
				label={t("settings.noteFiles.title")}
				description={t("settings.noteFiles.description")}
				checked={noteFilesEnabled}
				isBusy={isBusy}
				onChange={(isOn) => void toggle(isOn)}
			/>
			{noteFilesEnabled && (
				<>
					<SettingRow label={t("settings.noteFiles.path")} description={noteFilesPath || defaultPath}>
						<Button
							size="sm"
							onClick={() => !isBusy && inBackground(logger, "The folder of note files", changePath)}
						>
							{t("settings.noteFiles.changePath")}
						</Button>
					</SettingRow>
					<SettingRow
						label={t("settings.noteFiles.rebuild")}
						description={t("settings.noteFiles.rebuildDescription")}
					>
						<Button size="sm" isBusy={isBusy} onClick={() => void rebuild()}>
							{t("settings.noteFiles.rebuild")}
						</Button>
					</SettingRow>
				</>
			)}
		</SettingGroup>
	);
}
