/*
 * An icon alone has no text, so the translated label, with the pane's name filled in, serves as
 * both accessible name and tooltip; a click flips the stored fold state through listFolds.
 */
import "./noteList.css";
import { ChevronRight } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Icon } from "#renderer/ui/Icon.tsx";
import { listFolds } from "./listFolds.ts";

/** Takes the place of the list, and brings it back. */
export function FoldedList() {
	const { t } = useTranslation();
	const label = t("notes.panes.expand", { pane: t("notes.panes.list") });
	return (
		<button
			type="button"
			className="side-strip"
			aria-label={label}
			title={label}
			onClick={listFolds.toggleList}
		>
			<Icon of={ChevronRight} size="sm" />
		</button>
	);
}
