const ALLOWED_PROTOCOLS: ReadonlySet<string> = new Set(["http:", "https:", "mailto:"]);

/** Anything else handed to the system could start programs or open local files. */
export function isAllowedExternalUrl(url: unknown): boolean {
	return typeof url === "string" && URL.canParse(url) && ALLOWED_PROTOCOLS.has(new URL(url).protocol);
}

export function assertAllowedExternalUrl(url: string): string {
	if (!isAllowedExternalUrl(url)) throw new Error("External URL protocol not allowed");
	return url;
}
