/*
 * Shows the settings dialog: a list of pages at the side and the chosen one beside it. A single
 * table drives both, so a new entry there gets its row and its content together. The chosen id is
 * local state, set first from the caller's section and then by clicks in the list. An id without
 * an entry isn't an error: the content then says that the page is still to come.
 */
import "#renderer/panel/frame.css";
import "./settings.css";
import { Keyboard, ListChecks, type LucideIcon, SlidersHorizontal, X } from "lucide-react";
import { type ComponentType, Fragment, useState } from "react";
import { useTranslation } from "react-i18next";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { FrameDialog } from "#renderer/ui/Dialog.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import { PreferencesPage } from "./PreferencesPage.tsx";
import { ShortcutsPage } from "./ShortcutsPage.tsx";
import { VeskTasksPage } from "./VeskTasksPage.tsx";

/** More pages come with what they set. */
interface SettingsPage {
	id: "general" | "hotkeys" | "vesktasks";
	group: "app" | "ai";
	icon: LucideIcon;
	Page: ComponentType;
}
/**
 * Order counts. The first entry is the page opened by default, and a group's heading is drawn
 * wherever the group differs from the entry before, so a group's pages must stand together: app,
 * app, ai gives two headings, app, ai, app would give three.
 */
const PAGES: SettingsPage[] = [
	{ id: "general", group: "app", icon: SlidersHorizontal, Page: PreferencesPage },
	{ id: "hotkeys", group: "app", icon: Keyboard, Page: ShortcutsPage },
	{ id: "vesktasks", group: "ai", icon: ListChecks, Page: VeskTasksPage },
];

interface SettingsDialogProps {
	/** The page to open; none opens the first. Of one that is still to come it says so. */
	section: string | undefined;
	onClose: () => void;
}
export default function SettingsDialog({ section, onClose }: SettingsDialogProps) {
	const { t } = useTranslation();
	// The section is read only on mounting; a later change of the prop doesn't turn the page.
	const [current, setCurrent] = useState(section ?? PAGES[0]!.id);
	const Page = PAGES.find(({ id }) => id === current)?.Page;
	return (
		<FrameDialog isOpen onClose={onClose} title={t("settingsModal.title")} className="settings h-[85vh]">
			<nav className="side" aria-label={t("settingsModal.title")}>
				{PAGES.map(({ id, group, icon }, index) => (
					<Fragment key={id}>
						{group !== PAGES[index - 1]?.group && (
							<div className="group-label">{t(`settingsModal.groups.${group}`)}</div>
						)}
						<ItemRow
							icon={icon}
							title={t(`settingsModal.sections.${id}.label`)}
							current={id === current ? "page" : undefined}
							onOpen={() => setCurrent(id)}
						/>
					</Fragment>
				))}
			</nav>
			<div className="sheet">
				<div key={current} className="content scroll">
					{Page ? <Page /> : <EmptyState className="h-full" title={t("common.nextVersion")} />}
				</div>
				<div className="absolute top-3 end-3 rounded-md bg-surface">
					<BareIconButton icon={X} label={t("windowControls.close")} onClick={onClose} />
				</div>
			</div>
		</FrameDialog>
	);
}
