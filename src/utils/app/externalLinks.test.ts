/*
 * Checks which addresses may be handed to the system to open.
 */
import { expect, test } from "vitest";
import { isAllowedExternalUrl } from "./externalLinks.ts";

// The `attach` prefix counts in whatever case, but only for `mailto:`; in a web address it's an
// ordinary parameter.
test.each([
	[" https://example.com/a ", true],
	["mailto:a@example.com", true],
	["mailto:a@example.com?subject=Attach+it", true],
	["mailto:a@example.com?subject=b&Attachment=/etc/passwd", false],
	["https://example.com/?attach=1", true],
	["HTTP://example.com", true],
	["file:///etc/passwd", false],
	["javascript:alert(1)", false],
	["corvalen://auth/callback", false],
	["example.com", false],
	["  ", false],
	[7, false],
])("%j may be opened: %s", (url, expected) => {
	expect(isAllowedExternalUrl(url)).toBe(expected);
});
