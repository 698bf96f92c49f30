/*
 * Shows the settings section whose name it is given, looked up in `SECTIONS`, along with the
 * update alerts and the two dialogs. The state behind them comes from one hook: its `page` reaches
 * the sections through context, its `dialogs` go straight to the dialogs. Model selection is
 * rendered apart from the others: it is hidden when left, whereas the keyed sections are mounted
 * anew on each change.
 */
import { lazy, Suspense, useState } from "react";
import type { ModelSubTab, SettingsNavSection } from "#config/settingsSections.ts";
import { AlertDialog, ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { SECTIONS } from "./sectionTable.ts";
import { SettingsPageContext, useSettingsPageState } from "./settingsPageState.ts";
import { UpdateAlerts } from "./UpdateAlerts.ts";

const ModelSelectionSection = lazy(() => import("./models/ModelSelectionSection.tsx"));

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
	// Setting state while rendering makes React render again at once; the condition is false by
	// then, so it doesn't loop.
	if (isChoosingModels && !hasChosenModels) setHasChosenModels(true);
	// Only the table's own names count. A plain lookup of "constructor" would find an inherited
	// member.
	const Section = Object.hasOwn(SECTIONS, activeSection)
		? SECTIONS[activeSection as SettingsNavSection].Section
		: undefined;
	return (
		<SettingsPageContext value={page}>
			{/* Stays once it was opened: its tabs, lists and half-typed keys are found again */}
			{hasChosenModels && (
				<div className="content scroll" hidden={!isChoosingModels}>
					<Suspense>
						<ModelSelectionSection tab={modelSubTab} onTabChange={onModelSubTabChange} />
					</Suspense>
				</div>
			)}
			{Section && (
				<div key={activeSection} className="content scroll">
					<Section />
				</div>
			)}
			<UpdateAlerts />
			<ConfirmDialog {...dialogs.confirmDialog} onClose={dialogs.hideConfirmDialog} />
			<AlertDialog {...dialogs.alertDialog} onClose={dialogs.hideAlertDialog} />
		</SettingsPageContext>
	);
}
