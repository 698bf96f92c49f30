/*
 * Gathers the choice of the default task, the switch for summarizing new notes, the limits on what
 * a summary may read, and the task manager itself. The tasks come from their own store, which is
 * loaded when the default task's row mounts; everything else is read from and written to the
 * settings store. The rows on context depend on one another: two switches decide which of the
 * Selects below them can be used.
 */
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { EmbeddedVeskTasks } from "#renderer/brews/tasks/ActionManagerDialog.tsx";
import {
	getActionDisplayName,
	loadActions,
	setDefaultActionId,
	useActions,
} from "#renderer/brews/tasks/veskTaskStore.ts";
import { SettingControl, SettingSwitch } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";

/** Percent of what a model can read. */
const CONTEXT_SIZES = {
	8: "settingsPage.veskTasks.summaryContextSizeSmall",
	15: "settingsPage.veskTasks.summaryContextSizeBalanced",
	30: "settingsPage.veskTasks.summaryContextSizeGenerous",
} as const;
/** Other values may come from elsewhere: they stay until something is chosen here. */
const nearestSize = (percent: number): string =>
	Object.keys(CONTEXT_SIZES).toSorted(
		(one, other) => Math.abs(Number(one) - percent) - Math.abs(Number(other) - percent),
	)[0] ?? "";

/** How notes are summarized, and the tasks that do it. */
export function VeskTasksSection() {
	const { t } = useTranslation();
	return (
		<>
			<SettingGroup
				title={t("settingsModal.sections.vesktasks.label")}
				description={t("settingsModal.sections.vesktasks.description")}
			>
				<DefaultVeskTaskSetting />
			</SettingGroup>
			<div className="panel mt-3">
				<SettingSwitch name="autoBrewNewNotesDefault" text="settingsPage.veskTasks.autoBrewNewNotes" />
			</div>
			<div className="panel mt-3">
				<BrewContextRows />
			</div>
			<EmbeddedVeskTasks />
		</>
	);
}

/**
 * The list is empty until loadActions has filled the store, and the Select stays locked until
 * then. Ids are numbers in the store but text in the Select, hence the conversion both ways.
 */
function DefaultVeskTaskSetting() {
	const { t } = useTranslation();
	const actions = useActions();
	// The void matters: an effect may return only a cleanup function, not the promise of
	// loadActions.
	useEffect(() => void loadActions(), []);
	// The flag is a number, so it is compared with 1 and not with true. If no task carries it,
	// nothing is shown as chosen.
	const chosen = actions.find((action) => action.is_default === 1);
	return (
		<SettingRow
			label={t("settingsPage.veskTasks.defaultTask")}
			description={t("settingsPage.veskTasks.defaultTaskDescription")}
		>
			<Select
				isDisabled={actions.length === 0}
				value={chosen ? String(chosen.id) : ""}
				onChange={(id) => void setDefaultActionId(Number(id))}
				options={actions.map((action) => ({ value: String(action.id), label: getActionDisplayName(action) }))}
			/>
		</SettingRow>
	);
}

/**
 * The budget's Select can show only 8, 15 or 30, so nearestSize picks the closest: a stored 20
 * lies 12, 5 and 10 away and is shown as 15, though the store keeps 20. Between two equally close
 * sizes the smaller wins, since number-like keys come in rising order and the sort is stable.
 */
function BrewContextRows() {
	const { t } = useTranslation();
	// The number of earlier summaries matters only if they are read at all, so this switch alone
	// locks it. The budget is shared with the linked chat and is locked only when both switches
	// are off.
	const readsBrews = useSettingsStore((state) => state.brewContextIncludePriorBrews);
	const readsChats = useSettingsStore((state) => state.brewContextIncludeLinkedChat);
	return (
		<>
			<SettingSwitch name="brewContextIncludePriorBrews" text="settingsPage.veskTasks.usePriorSummaries" />
			<SettingSwitch name="brewContextIncludeLinkedChat" text="settingsPage.veskTasks.useLinkedChat" />
			<SettingControl name="brewContextPriorBrewCount" text="settingsPage.veskTasks.priorSummaryCount">
				{({ label, value, onChange }) => (
					<Select
						label={label}
						isDisabled={!readsBrews}
						value={value > 0 ? String(value) : ""}
						onChange={(count) => onChange(Number(count))}
						options={[1, 2, 3, 4, 5].map((count) => ({
							value: String(count),
							label: t("settingsPage.veskTasks.priorSummaryCountValue", { count }),
						}))}
					/>
				)}
			</SettingControl>
			<SettingControl name="brewContextBudgetPercent" text="settingsPage.veskTasks.summaryContextSize">
				{({ label, value, onChange }) => (
					<Select
						label={label}
						isDisabled={!readsBrews && !readsChats}
						value={nearestSize(value)}
						onChange={(percent) => onChange(Number(percent))}
						options={Object.entries(CONTEXT_SIZES).map(([size, text]) => ({ value: size, label: t(text) }))}
					/>
				)}
			</SettingControl>
		</>
	);
}
