import { CalendarDays, type LucideIcon, MessageCircle, NotebookText, Plug } from "lucide-react";
import { type ComponentType, createElement, lazy } from "react";
import { onDemand } from "#renderer/ui/onDemand.tsx";
import type { ControlPanelView } from "#renderer/windows/panelStore.ts";

export interface ViewConditions {
	isAdvanced: boolean;
	hasCalendar: boolean;
}
interface View {
	/** How the rail offers it, if it does. */
	rail?: { label: "notes" | "chat" | "calendar" | "integrations"; icon: LucideIcon };
	/** A module of its own, fetched when it is first shown. */
	screen: ComponentType;
	/** It brings a list along, which stands beside the sheet. */
	hasList?: true;
	isAdmitted?(conditions: ViewConditions): boolean;
}

/** Complete, but not offered yet. */
const never = () => false;

const later = (load: () => Promise<{ default: ComponentType }>) =>
	onDemand(load, createElement("main", { className: "sheet" }));
/** The first view comes along with the panel, behind the splash. */
const notes = import("#renderer/notes/NotesView.tsx");

export const VIEWS: Record<ControlPanelView, View> = {
	"personal-notes": {
		rail: { label: "notes", icon: NotebookText },
		screen: lazy(() => notes),
		hasList: true,
	},
	chat: {
		rail: { label: "chat", icon: MessageCircle },
		screen: later(() => import("#renderer/chat/PanelChat.tsx")),
		hasList: true,
	},
	calendar: {
		rail: { label: "calendar", icon: CalendarDays },
		screen: later(() => import("#renderer/activity/CalendarView.tsx")),
		isAdmitted: ({ hasCalendar }) => hasCalendar,
	},
	integrations: {
		rail: { label: "integrations", icon: Plug },
		screen: later(() => import("#renderer/integrations/IntegrationsView.tsx")),
	},
	dashboard: {
		screen: later(() => import("#renderer/activity/HealthView.tsx")),
		isAdmitted: ({ isAdvanced }) => isAdvanced,
	},
	transcriptions: {
		screen: later(() => import("#renderer/activity/history/HistoryView.tsx")),
		isAdmitted: never,
	},
	upload: { screen: later(() => import("#renderer/activity/upload/UploadView.tsx")), isAdmitted: never },
	meetings: { screen: later(() => import("#renderer/activity/MeetingsView.tsx")), isAdmitted: never },
	/** The settings lead to it, where they say who gets its words. */
	dictionary: { screen: later(() => import("#renderer/activity/DictionaryView.tsx")) },
};
export const RAIL = Object.entries(VIEWS).flatMap(([view, { rail }]) =>
	rail ? [{ view: view as ControlPanelView, ...rail }] : [],
);

/** A view that is refused gives way to the notes. */
export const isViewAdmitted = (view: ControlPanelView, conditions: ViewConditions): boolean =>
	VIEWS[view].isAdmitted?.(conditions) ?? true;
