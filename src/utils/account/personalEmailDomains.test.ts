/*
 * Checks how an address yields its domain, and which domains count as personal.
 */
import { expect, test } from "vitest";
import { emailDomain, isPersonalEmailDomain } from "./personalEmailDomains.ts";

test.each([
	["ada@GMail.com", "gmail.com", true],
	["ada@example.com", "example.com", false],
	["ada", "", false],
])("%s is at %j; anybody can join it: %s", (email, domain, isPersonal) => {
	expect(emailDomain(email)).toBe(domain);
	// Upper case goes in because the lookup has to ignore it.
	expect(isPersonalEmailDomain(domain.toUpperCase())).toBe(isPersonal);
});
