/** A title without the characters that file systems refuse. */
export const fileTitle = (title: string | null | undefined): string =>
	(title || "Untitled").replace(/[/\\?%*:|"<>]/g, "-");
