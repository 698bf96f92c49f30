/** A folder's name is also the name of its directory in the Markdown copies. */
export const isSafeFolderName = (name: unknown): name is string =>
	typeof name === "string" && name.trim() !== "" && !/[/\\\0]|\.\./.test(name);
