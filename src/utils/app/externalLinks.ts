const ALLOWED_PROTOCOLS: ReadonlySet<string> = new Set(["http:", "https:", "mailto:"]);

/** Anything else handed to the system could start programs or open local files. */
export function isAllowedExternalUrl(url: unknown): boolean {
	if (typeof url !== "string" || !URL.canParse(url)) return false;
	const { protocol, searchParams } = new URL(url);
	// Some mail programs would send that file along.
	const hasAttachment = [...searchParams.keys()].some((name) => /^attach/i.test(name));
	return ALLOWED_PROTOCOLS.has(protocol) && !(protocol === "mailto:" && hasAttachment);
}

export function assertAllowedExternalUrl(url: string): string {
	if (!isAllowedExternalUrl(url)) throw new Error("External URL protocol not allowed");
	return url;
}
