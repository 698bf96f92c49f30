/*
 * Checks that only an exact known name gets its own icon; a wrong case, `constructor` and null get
 * ListChecks.
 */
import { ListChecks, Users } from "lucide-react";
import { expect, test } from "vitest";
import { getVeskTaskIcon } from "./getVeskTaskIcon.ts";

test.each([
	["users", Users],
	["Users", ListChecks],
	["constructor", ListChecks],
	[null, ListChecks],
])("the icon named %j", (name, icon) => {
	expect(getVeskTaskIcon(name)).toBe(icon);
});
