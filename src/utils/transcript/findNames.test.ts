import { expect, test } from "vitest";
import { findNames, newName } from "./findNames.ts";

const people = [{ name: "Ana", email: "ana@x.org" }, { email: "ben.k@x.org" }, { name: "Cy" }];

test.each([
	["", ["Ana", "ben.k", "Cy"], null],
	["AN", ["Ana"], "AN"],
	["ana ", [], null],
	["BEN.K@x.org", ["ben.k"], null],
	["Dora.L@Y.org", [], "dora.l"],
	["@home", [], "@home"],
])("%o finds %o and offers %o", (text, found, offered) => {
	expect(findNames(text, people).map(({ name }) => name)).toEqual(found);
	expect(newName(text, people)?.name ?? null).toBe(offered);
});
