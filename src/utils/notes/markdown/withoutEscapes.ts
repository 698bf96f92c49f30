/** Programs for plain text would show the backslashes of "26\. März", "- 2\. Mahnung" and "- \+ Pfand". */
export const withoutEscapes = (markdown: string): string =>
	markdown.replace(/^((?: *(?:>|[-*+](?: \[[ x]\])?|\d+[.)]) )* *\d*)\\(?=[-+.)]\s|[.)]$|>)/gm, "$1");
