const QUOTED =
	/^(?:"[^"]*(?:\s".*)?"|'(?:[^']|(?<=\p{L})'(?=\p{L}))*'|“[^“”]*”|„[^„“”]*[“”]|«[^«»]*»|「[^「」]*」)$/u;

/** Models like to put what they were asked for between quotes. */
export const withoutQuotes = (text: string): string => (QUOTED.test(text) ? text.slice(1, -1).trim() : text);
