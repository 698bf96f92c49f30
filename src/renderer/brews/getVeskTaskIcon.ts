/*
 * Turns a stored icon name into a lucide component. The name is first looked for in
 * VESK_TASK_ICONS and replaced by the default if it isn't there, so the record is never indexed
 * with a foreign key such as `constructor`.
 */
import {
	AlignLeft,
	BookOpen,
	Briefcase,
	ClipboardList,
	Coffee,
	FileText,
	Lightbulb,
	ListChecks,
	type LucideIcon,
	MessageCircleQuestion,
	Sparkles,
	SquareCheck,
	Users,
	Wand,
	Zap,
} from "lucide-react";
import { DEFAULT_VESK_TASK_ICON, VESK_TASK_ICONS } from "#utils/brews/veskTaskValidation.ts";

/**
 * The key type comes from VESK_TASK_ICONS, the list the editor offers, so the two are checked
 * against each other.
 */
const icons: Record<(typeof VESK_TASK_ICONS)[number], LucideIcon> = {
	"list-checks": ListChecks,
	sparkles: Sparkles,
	zap: Zap,
	"file-text": FileText,
	coffee: Coffee,
	wand: Wand,
	"clipboard-list": ClipboardList,
	"book-open": BookOpen,
	users: Users,
	"align-left": AlignLeft,
	briefcase: Briefcase,
	"square-check": SquareCheck,
	"message-circle-question": MessageCircleQuestion,
	lightbulb: Lightbulb,
};

/** Rows of earlier releases may name an icon that is no longer offered. */
export const getVeskTaskIcon = (name?: string | null): LucideIcon =>
	icons[VESK_TASK_ICONS.find((known) => known === name) ?? DEFAULT_VESK_TASK_ICON];
