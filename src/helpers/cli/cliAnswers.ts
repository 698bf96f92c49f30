/** Nothing to answer but that it was done. */
export const NO_CONTENT = Symbol("no content");

export const notFound = (message: string): Error => Object.assign(new Error(message), { code: "NOT_FOUND" });
export const invalid = (message: string): Error => Object.assign(new Error(message), { code: "VALIDATION" });
