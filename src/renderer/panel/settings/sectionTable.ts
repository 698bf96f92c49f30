/*
 * Lists the sections of the settings page with their sidebar group, icon and component. The record
 * is typed by SettingsNavSection, so a section without an entry fails the type check. The order of
 * entries carries meaning, because the list of ids is taken from it.
 */
import {
	Bell,
	Cpu,
	HardDrive,
	Keyboard,
	ListChecks,
	type LucideIcon,
	Shield,
	SlidersHorizontal,
	User,
} from "lucide-react";
import type { ComponentType } from "react";
import type { SettingsNavSection } from "#config/settingsSections.ts";
import { AccountSection } from "./sections/AccountSection.tsx";
import { GeneralSection } from "./sections/GeneralSection.tsx";
import { HotkeysSection } from "./sections/HotkeysSection.tsx";
import { NotificationsSection } from "./sections/NotificationsSection.tsx";
import { PrivacyDataSection } from "./sections/PrivacyDataSection.tsx";
import { SystemSection } from "./sections/SystemSection.tsx";
import { VeskTasksSection } from "./sections/VeskTasksSection.tsx";

/**
 * Whoever draws a section must expect Section to be undefined, as it is for modelSelection.
 */
interface SettingsSection {
	/**
	 * Entries of one group stand next to each other in the table; a new one belongs beside its
	 * group.
	 */
	group: "account" | "app" | "ai" | "system";
	icon: LucideIcon;
	/** None for the choice of models, which the page keeps alive while another section is shown. */
	Section?: ComponentType;
}
/** In the order of the sidebar. */
export const SECTIONS: Record<SettingsNavSection, SettingsSection> = {
	account: { group: "account", icon: User, Section: AccountSection },
	general: { group: "app", icon: SlidersHorizontal, Section: GeneralSection },
	hotkeys: { group: "app", icon: Keyboard, Section: HotkeysSection },
	modelSelection: { group: "ai", icon: Cpu },
	vesktasks: { group: "ai", icon: ListChecks, Section: VeskTasksSection },
	notifications: { group: "system", icon: Bell, Section: NotificationsSection },
	privacyData: { group: "system", icon: Shield, Section: PrivacyDataSection },
	system: { group: "system", icon: HardDrive, Section: SystemSection },
};
/**
 * Object.keys keeps the order in which such names were written, but returns plain strings, hence
 * the cast.
 */
export const SECTION_IDS = Object.keys(SECTIONS) as SettingsNavSection[];
