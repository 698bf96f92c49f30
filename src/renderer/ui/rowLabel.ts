import { createContext, useContext } from "react";

/** The ids that tie a row's control to its words. */
export interface RowLabel {
	control: string;
	label: string;
	note: string | undefined;
}
export const RowLabelContext = createContext<RowLabel | null>(null);

/** What a control of a settings row takes over, so that its label names it and can be pressed. */
export function useRowLabel() {
	const row = useContext(RowLabelContext);
	return row ? { id: row.control, "aria-describedby": row.note } : {};
}
