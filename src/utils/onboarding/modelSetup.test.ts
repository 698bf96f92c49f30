import { expect, test } from "vitest";
import type { ModelWizardOptions } from "#types/modelWizard.ts";
import { type EngineRole, firstPage, resolveWizardRoles, turnPage, type WizardMode } from "./modelSetup.ts";

test.each<[ModelWizardOptions["role"], ModelWizardOptions["source"], EngineRole[], EngineRole[]]>([
	["llm", "gate", [], ["llm"]],
	["both", "gate", ["stt"], ["stt", "llm"]],
	["both", "engine", ["stt"], ["llm"]],
	["both", "engine", [], ["stt", "llm"]],
	["both", "engine", ["stt", "llm"], ["stt", "llm"]],
	["both", "onboarding", ["stt"], ["stt", "llm"]],
])("%s for %s, with %j set up, asks for %j", (role, source, assigned, expected) => {
	const isAssigned = { stt: assigned.includes("stt"), llm: assigned.includes("llm") };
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
	const way = ["mode", "route stt", "configure stt", "route llm", "configure llm", "confirm"];
	expect(walk(["stt", "llm"], "advanced")).toEqual([...way, ...way.toReversed()]);
});
test("one engine is asked for nothing else", () => {
	const way = ["route llm", "configure llm", "confirm"];
	expect(walk(["llm"], "basic")).toEqual([...way, ...way.toReversed()]);
});
test("ready-made set-ups lead back to the choice, or on to a provider", () => {
	const roles: EngineRole[] = ["stt", "llm"];
	const flow = { roles, mode: "basic" } as const;
	expect(turnPage({ step: "mode" }, "next", flow)).toEqual({ step: "tiers" });
	expect(turnPage({ step: "tiers" }, "back", flow)).toEqual({ step: "mode" });
	expect(turnPage({ step: "tiers" }, "next", flow)).toEqual({ step: "route", role: "stt" });
});
