import { useTranslation } from "react-i18next";
import { Dot } from "#renderer/ui/Marks.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import type { NoteEditorTab } from "./noteTabs.ts";

const NAMES = {
	transcript: "notes.editor.transcript",
	raw: "notes.editor.notes",
	brews: "notes.editor.brews",
	recordings: "notes.editor.recordings",
} as const satisfies Record<NoteEditorTab, string>;

interface TabSwitcherProps {
	tabs: readonly NoteEditorTab[];
	tab: NoteEditorTab;
	onChoose: (tab: NoteEditorTab) => void;
	/** Something was dictated that nobody has seen yet. */
	hasNews: boolean;
	/** "unread" before "stale". */
	summaries: "unread" | "stale" | null;
}
export function TabSwitcher({ tabs, tab, onChoose, hasNews, summaries }: TabSwitcherProps) {
	const { t } = useTranslation();
	if (tabs.length === 1) return null;
	const marks: Partial<Record<NoteEditorTab, string>> = {
		...(hasNews && { recordings: t("notes.dictation.unread") }),
		...(summaries === "unread" && { brews: t("notes.list.unreadSummaries") }),
		...(summaries === "stale" && { brews: t("notes.editor.staleIndicator") }),
	};
	const nameOf = (value: NoteEditorTab) => (
		<>
			{t(NAMES[value])}
			{marks[value] && (
				<span
					role="img"
					aria-label={marks[value]}
					title={marks[value]}
					className="absolute end-0.5 top-0.5 flex" // in the corner: the line keeps its width when it goes
				>
					<Dot tone={value === "brews" && summaries === "stale" ? "warning" : "primary"} />
				</span>
			)}
		</>
	);
	return (
		<Segmented
			kind="tabs"
			label={t("notes.editor.notes")}
			value={tab}
			onChange={onChoose}
			segments={tabs.map((value) => ({ value, label: nameOf(value) }))}
		/>
	);
}
