/*
 * Draws the settings section that is named, along with the dialogs that sections share. The state
 * hook gives two halves: `page` goes down to the sections by context, `dialogs` feeds the confirm
 * and alert dialogs drawn at the end. Model selection has a container of its own: it is loaded on
 * demand and then hidden rather than unmounted, while a section from the table is built anew
 * whenever the name changes.
 */
import { useState } from "react";
import type { ModelSubTab, SettingsNavSection } from "#config/settingsSections.ts";
import { AlertDialog, ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { onDemand } from "#renderer/ui/onDemand.tsx";
import { SECTIONS } from "./sectionTable.ts";
import { SettingsPageContext, useSettingsPageState } from "./settingsPageState.ts";
import { UpdateAlerts } from "./UpdateAlerts.ts";

const ModelSelectionSection = onDemand(() => import("./models/ModelSelectionSection.tsx"));

/** The section that is shown. */
export const CONTENT_ID = "settings-content";

interface SettingsPageProps {
	/** A name that is no section shows nothing. */
	activeSection: string;
	onNavigateToSection: (section: SettingsNavSection) => void;
	modelSubTab: ModelSubTab | undefined;
	onModelSubTabChange: (tab: ModelSubTab) => void;
}
export function SettingsPage(props: SettingsPageProps) {
	const { activeSection, onNavigateToSection, modelSubTab, onModelSubTabChange } = props;
	const { page, dialogs } = useSettingsPageState(onNavigateToSection);
	const isChoosingModels = activeSection === "modelSelection";
	const [hasChosenModels, setHasChosenModels] = useState(isChoosingModels);
	// Set during the render, so React draws again before anything is painted. The second condition
	// ends that loop, and nothing sets the flag back.
	if (isChoosingModels && !hasChosenModels) setHasChosenModels(true);
	// Shared by both containers. The hidden one drops the id, so that it stays unique in the
	// document.
	const content = { id: CONTENT_ID, tabIndex: -1, className: "content scroll" };
	// Checked first, because reading `Section` of a missing entry would throw.
	const Section = Object.hasOwn(SECTIONS, activeSection)
		? SECTIONS[activeSection as SettingsNavSection].Section
		: undefined;
	return (
		<SettingsPageContext value={page}>
			{/* Stays once it was opened: its tabs, lists and half-typed keys are found again */}
			{hasChosenModels && (
				<div {...content} {...(!isChoosingModels && { id: undefined, hidden: true })}>
					<ModelSelectionSection tab={modelSubTab} onTabChange={onModelSubTabChange} />
				</div>
			)}
			{Section && (
				<div key={activeSection} {...content}>
					<Section />
				</div>
			)}
			<UpdateAlerts />
			<ConfirmDialog {...dialogs.confirmDialog} onClose={dialogs.hideConfirmDialog} />
			<AlertDialog {...dialogs.alertDialog} onClose={dialogs.hideAlertDialog} />
		</SettingsPageContext>
	);
}
