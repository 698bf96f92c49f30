import { CalendarDays, type LucideIcon, MessageCircle, NotebookText, Plug } from "lucide-react";

export type ControlPanelView = "personal-notes" | "chat" | "calendar" | "integrations" | "dashboard";

export interface RailEntry {
	view: ControlPanelView;
	label: "notes" | "chat" | "calendar" | "integrations";
	icon: LucideIcon;
	/** Views still to come are offered in development only. */
	isBuilt: boolean;
}
export const RAIL: readonly RailEntry[] = [
	{ view: "personal-notes", label: "notes", icon: NotebookText, isBuilt: true },
	{ view: "chat", label: "chat", icon: MessageCircle, isBuilt: false },
	{ view: "calendar", label: "calendar", icon: CalendarDays, isBuilt: false },
	{ view: "integrations", label: "integrations", icon: Plug, isBuilt: false },
];
const BUILT = new Set<ControlPanelView>(RAIL.filter(({ isBuilt }) => isBuilt).map(({ view }) => view));

export interface ViewConditions {
	isAdvanced: boolean;
	hasCalendar: boolean;
	isDevelopment: boolean;
}
/** A view that is refused gives way to the notes. */
export function isViewAdmitted(view: ControlPanelView, conditions: ViewConditions): boolean {
	if (!BUILT.has(view) && !conditions.isDevelopment) return false;
	if (view === "dashboard") return conditions.isAdvanced;
	return view !== "calendar" || conditions.hasCalendar;
}
