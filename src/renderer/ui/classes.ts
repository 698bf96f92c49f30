/** Joins class names; what is off is left out. Utilities given by a caller win over a part's own look by their layer. */
export const classes = (...names: (string | false | null | undefined)[]): string =>
	names.filter(Boolean).join(" ");
