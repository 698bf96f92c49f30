/*
 * Lays out a dialog with a grouped list of sections at the side and the content of one beside it.
 * It keeps no state: the caller owns `activeSection`, hears of clicks through `onSectionChange`
 * and passes the fitting content as children. The dialog is open for as long as it is mounted, so
 * the caller has to unmount it in `onClose`.
 */
import "#renderer/windows/frame.css";
import "#renderer/ui/rows.css";
import "./settings.css";
import { type LucideIcon, X } from "lucide-react";
import { Fragment, type ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { FrameDialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";

export interface SidebarModalItem {
	id: string;
	label: string;
	icon: LucideIcon;
	/** The heading over it. Neighbours with the same one share it. */
	group: string;
}
interface SidebarModalProps {
	title: string;
	sidebarHeader: ReactNode;
	sidebarItems: readonly SidebarModalItem[];
	/**
	 * An id that fits no item leaves all of them unmarked.
	 */
	activeSection: string;
	onSectionChange: (id: string) => void;
	onClose: () => void;
	children: ReactNode;
}
/** A dialog of several sections. Where it is narrow, its sidebar keeps the icons only. */
export function SidebarModal(props: SidebarModalProps) {
	const { title, sidebarHeader, sidebarItems, activeSection, onSectionChange, onClose, children } = props;
	const { t } = useTranslation();
	// A heading is drawn where the group differs from that of the item before. Groups A, A, B give
	// headings over the first and the third item; A, B, A would show A twice, so items of one
	// group must stand together.
	return (
		<FrameDialog isOpen onClose={onClose} title={title} className="settings h-[85vh]">
			<div className="body">
				<div className="side">
					{sidebarHeader}
					<nav className="scroll" aria-label={title}>
						{sidebarItems.map(({ id, group, icon, label }, index) => (
							<Fragment key={id}>
								{group !== sidebarItems[index - 1]?.group && <div className="group-label">{group}</div>}
								<button
									type="button"
									data-section-id={id}
									className="item"
									title={label}
									aria-label={label}
									aria-current={id === activeSection ? "page" : undefined}
									onClick={() => onSectionChange(id)}
								>
									<span className="line">
										<Icon of={icon} />
										<span className="title">{label}</span>
									</span>
								</button>
							</Fragment>
						))}
					</nav>
				</div>
				<div className="sheet">
					{children}
					<div className="absolute top-3 end-3 rounded-md bg-surface">
						<BareIconButton icon={X} label={t("common.close")} onClick={onClose} />
					</div>
				</div>
			</div>
		</FrameDialog>
	);
}
