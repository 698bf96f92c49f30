/*
 * Checks that closing signs of many scripts end an address.
 */
import { expect, test } from "vitest";
import { findAddresses } from "./findAddresses.ts";

test.each([
	"See “|”",
	"«|», 5",
	"（|）を見て",
	"「|」",
	"見て |。次",
	"看 |，然后",
	"देखें |।",
	"انظر |، ثم",
	"(|).",
])("an address within %s ends where it does", (text) => {
	// Its own brackets and foreign letters must stay inside.
	const href = "https://example.org/a_(b)/東京?q=1";
	expect(findAddresses(text.replace("|", href))).toMatchObject([{ from: text.indexOf("|"), href }]);
});
