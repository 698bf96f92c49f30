import { expect, test } from "vitest";
import { findNames, knownName, newName } from "./findNames.ts";

const people = [{ name: "Ana", email: "ana@x.org" }, { email: "ben.k@x.org" }, { name: "Cy" }];

test("Enter means whoever is called as was typed, not who is found first", () => {
	const names = [{ name: "Annabel" }, { name: "Anna" }];
	expect(["anna ", "ann", ""].map((text) => knownName(text, names)?.name)).toEqual([
		"Anna",
		undefined,
		undefined,
	]);
});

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
