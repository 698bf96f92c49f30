/** In the table of texts "size" has its "sizeDescription", "sizeLabel" as well, "x.title" and "x.label" have "x.description". */
export const descriptionOf = (text: string): string =>
	/\.(title|label)$/.test(text)
		? text.replace(/\w+$/, "description")
		: `${text.replace(/Label$/, "")}Description`;
