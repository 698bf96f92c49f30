import { useTranslation } from "react-i18next";
import { Dot } from "#renderer/ui/Marks.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import type { NoteEditorTab } from "./noteTabs.ts";

const NAMES = {
	transcript: "notes.editor.transcript",
	raw: "notes.editor.notes",
	recordings: "notes.editor.recordings",
} as const satisfies Record<NoteEditorTab, string>;

interface TabSwitcherProps {
	tabs: readonly NoteEditorTab[];
	tab: NoteEditorTab;
	onChoose: (tab: NoteEditorTab) => void;
	/** Something was dictated that nobody has seen yet. */
	hasNews: boolean;
}
export function TabSwitcher({ tabs, tab, onChoose, hasNews }: TabSwitcherProps) {
	const { t } = useTranslation();
	if (tabs.length === 1) return null;
	const news = t("notes.dictation.unread");
	const nameOf = (value: NoteEditorTab) => (
		<>
			{t(NAMES[value])}
			{value === "recordings" && hasNews && (
				<span role="img" aria-label={news} title={news}>
					<Dot tone="primary" />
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
