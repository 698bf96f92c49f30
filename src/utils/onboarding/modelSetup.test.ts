import { expect, test } from "vitest";
import type { ModelWizardOptions } from "#types/modelWizard.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { firstPage, resolveWizardRoles, turnPage, type WizardMode } from "./modelSetup.ts";

test.each<[ModelWizardOptions["role"], ModelWizardOptions["source"], EngineRole[], EngineRole[]]>([
	["llm", "gate", [], ["text"]],
	["both", "gate", ["speech"], ["speech", "text"]],
	["both", "engine", ["speech"], ["text"]],
	["both", "engine", [], ["speech", "text"]],
	["both", "engine", ["speech", "text"], ["speech", "text"]],
	["both", "onboarding", ["speech"], ["speech", "text"]],
])("%s for %s, with %j set up, asks for %j", (role, source, assigned, expected) => {
	const isAssigned = { speech: assigned.includes("speech"), text: assigned.includes("text") };
	expect(resolveWizardRoles({ role, source }, isAssigned)).toEqual(expected);
});

/** All pages from the first to the end and back again. */
function walk(roles: EngineRole[], mode: WizardMode): string[] {
	const names: string[] = [];
	let page = firstPage(roles);
	for (const direction of ["next", "back"] as const) {
		for (;;) {
			names.push("role" in page ? `${page.step} ${page.role}` : page.step);
			const turned = turnPage(page, direction, { roles, mode });
			if (!turned) break;
			page = turned;
		}
	}
	return names;
}

test("both engines by hand, forth and back", () => {
	const way = ["mode", "route speech", "configure speech", "route text", "configure text", "confirm"];
	expect(walk(["speech", "text"], "advanced")).toEqual([...way, ...way.toReversed()]);
});
test("one engine is asked for nothing else", () => {
	const way = ["route text", "configure text", "confirm"];
	expect(walk(["text"], "basic")).toEqual([...way, ...way.toReversed()]);
});
test("ready-made set-ups lead back to the choice, or on to a provider", () => {
	const roles: EngineRole[] = ["speech", "text"];
	const flow = { roles, mode: "basic" } as const;
	expect(turnPage({ step: "mode" }, "next", flow)).toEqual({ step: "tiers" });
	expect(turnPage({ step: "tiers" }, "back", flow)).toEqual({ step: "mode" });
	expect(turnPage({ step: "tiers" }, "next", flow)).toEqual({ step: "route", role: "speech" });
});
