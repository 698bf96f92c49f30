import {
	CalendarDays,
	Captions,
	Clipboard,
	FilePlus2,
	FileText,
	Folders,
	Globe,
	List,
	type LucideIcon,
	Paperclip,
	Radio,
	Search,
	SquarePen,
} from "lucide-react";

/** The agent's tools, and what it reads before its answer. */
const icons = {
	search_notes: Search,
	get_note: FileText,
	list_notes: List,
	list_workspaces: Folders,
	create_note: FilePlus2,
	update_note: SquarePen,
	web_search: Globe,
	get_calendar_events: CalendarDays,
	copy_to_clipboard: Clipboard,
	attached_notes: Paperclip,
	live_call: Radio,
	read_live_call: Captions,
} satisfies Record<string, LucideIcon>;
type Tool = keyof typeof icons;
/** Models also call tools that don't exist. */
const isTool = (name: string): name is Tool => Object.hasOwn(icons, name);

export const toolIcon = (name: string): LucideIcon => (isTool(name) ? icons[name] : Search);
/** The key of what a tool says while it runs. */
export const runningTextKey = (name: string) =>
	isTool(name) ? (`agentMode.tools.${name}Status` as const) : null;
