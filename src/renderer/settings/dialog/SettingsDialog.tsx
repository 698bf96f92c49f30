import "#renderer/panel/frame.css";
import "./settings.css";
import { Keyboard, type LucideIcon, SlidersHorizontal, X } from "lucide-react";
import { type ComponentType, useState } from "react";
import { useTranslation } from "react-i18next";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { FrameDialog } from "#renderer/ui/Dialog.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import { PreferencesPage } from "./PreferencesPage.tsx";
import { ShortcutsPage } from "./ShortcutsPage.tsx";

/** More pages come with what they set. */
const PAGES: { id: "general" | "hotkeys"; icon: LucideIcon; Page: ComponentType }[] = [
	{ id: "general", icon: SlidersHorizontal, Page: PreferencesPage },
	{ id: "hotkeys", icon: Keyboard, Page: ShortcutsPage },
];

interface SettingsDialogProps {
	/** The page to open; none opens the first. Of one that is still to come it says so. */
	section: string | undefined;
	onClose: () => void;
}
export default function SettingsDialog({ section, onClose }: SettingsDialogProps) {
	const { t } = useTranslation();
	const [current, setCurrent] = useState(section ?? PAGES[0]!.id);
	const Page = PAGES.find(({ id }) => id === current)?.Page;
	return (
		<FrameDialog isOpen onClose={onClose} title={t("settingsModal.title")} className="settings h-[85vh]">
			<nav className="side" aria-label={t("settingsModal.title")}>
				<div className="group-label">{t("settingsModal.groups.app")}</div>
				{PAGES.map(({ id, icon }) => (
					<ItemRow
						key={id}
						icon={icon}
						title={t(`settingsModal.sections.${id}.label`)}
						current={id === current ? "page" : undefined}
						onOpen={() => setCurrent(id)}
					/>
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
