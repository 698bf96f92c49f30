/*
 * Shows the settings as a modal with a searchable sidebar beside the page of the chosen section.
 * One state, `place`, holds the section, the tab of the models and a block still to be scrolled
 * to. The search, the sidebar and the page all change it through `navigate`, and an effect then
 * scrolls to the block and forgets it.
 */
import { useEffect, useState } from "react";
import type { SettingsNavSection, SettingsSectionTarget } from "#config/settingsSections.ts";
import { useText } from "#renderer/ui/useText.ts";
import { resolveSettingsSection } from "#utils/settings/resolveSettingsSection.ts";
import { CONTENT_ID, SettingsPage } from "./SettingsPage.tsx";
import { SettingsSearchBox } from "./SettingsSearchBox.tsx";
import { SidebarModal } from "./SidebarModal.tsx";
import { SECTION_IDS, SECTIONS } from "./sectionTable.ts";
import { useFullDiskNotice } from "./useFullDiskNotice.ts";

/** The section's own height must be known before it is scrolled. */
const SCROLL_DELAY_MS = 80;

interface SettingsModalProps {
	/** Where to begin, in any form that `resolveSettingsSection` takes. */
	initialSection: string | undefined;
	onClose: () => void;
}
export default function SettingsModal({ initialSection, onClose }: SettingsModalProps) {
	const t = useText();
	useFullDiskNotice();
	// Resolved on the first render only; a later change of `initialSection` doesn't move an open
	// modal.
	const [place, setPlace] = useState(() => resolveSettingsSection(initialSection));
	const { section, scrollTarget, modelSubTab } = place;
	// Merges, so a target that names only a section keeps the last tab of the models.
	const navigate = (target: SettingsSectionTarget) => setPlace((last) => ({ ...last, ...target }));
	// Kept in state to stay the same function across renders. The first `navigate` remains valid
	// because it updates from the last state.
	const [navigateToSection] = useState(() => (next: SettingsNavSection) => navigate({ section: next }));
	useEffect(() => {
		if (!scrollTarget) return;
		const timer = setTimeout(() => {
			showBlock(scrollTarget);
			// Forgetting the target lets the same block be asked for again, which would otherwise
			// change nothing and start no effect.
			setPlace(({ scrollTarget: _done, ...rest }) => rest);
		}, SCROLL_DELAY_MS);
		// A new place within the delay cancels the scroll that was waiting.
		return () => clearTimeout(timer);
	}, [section, scrollTarget]);
	return (
		<SidebarModal
			title={t("settingsModal.title")}
			sidebarHeader={
				<SettingsSearchBox onNavigate={(found) => navigate({ scrollTarget: CONTENT_ID, ...found })} />
			}
			sidebarItems={SECTION_IDS.map((id) => ({
				id,
				icon: SECTIONS[id].icon,
				label: t(`settingsModal.sections.${id}.label`),
				group: t(`settingsModal.groups.${SECTIONS[id].group}`),
			}))}
			activeSection={section}
			onSectionChange={(id) => navigate({ section: id })}
			onClose={onClose}
		>
			<SettingsPage
				activeSection={section}
				onNavigateToSection={navigateToSection}
				modelSubTab={modelSubTab}
				onModelSubTabChange={(tab) => navigate({ section: "modelSelection", modelSubTab: tab })}
			/>
		</SidebarModal>
	);
}

/** Scrolls to a block and lets the keyboard go on from there. */
function showBlock(id: string): void {
	const block = document.getElementById(id);
	const isCalm = matchMedia("(prefers-reduced-motion: reduce)").matches;
	block?.scrollIntoView({ block: "start", behavior: isCalm ? "auto" : "smooth" });
	// Without `preventScroll`, the focus would jump to the block and spoil the smooth scroll.
	block?.focus({ preventScroll: true });
}
