/** It names a file: no dot and no slash can occur. */
const SLUG_PATTERN = /^[a-z0-9][a-z0-9-]{0,31}$/;

export const isValidIntegrationSlug = (slug: unknown): slug is string =>
	typeof slug === "string" && SLUG_PATTERN.test(slug);

export function assertValidIntegrationSlug(slug: unknown): string {
	if (!isValidIntegrationSlug(slug)) throw new Error(`Invalid integration slug: ${JSON.stringify(slug)}`);
	return slug;
}
