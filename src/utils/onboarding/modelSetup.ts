import type { ModelWizardOptions } from "#types/modelWizard.ts";
import { type EngineRole, MODEL_ROLES } from "#utils/catalogue/engineRole.ts";

export type WizardMode = "basic" | "advanced";
export type SetupPage =
	| { step: "mode" | "tiers" | "confirm" }
	/** Where the work of an engine is done, then what that needs. */
	| { step: "route" | "configure"; role: EngineRole };

const ENGINES: readonly EngineRole[] = ["speech", "text"];

/** Which engines are set up, in this order. The gate asks for both only when both are missing, perhaps on the disk alone. */
export function resolveWizardRoles(
	{ role, source }: ModelWizardOptions,
	isAssigned: Record<EngineRole, boolean>,
): readonly EngineRole[] {
	if (role !== "both") return ENGINES.filter((engine) => MODEL_ROLES[engine] === role);
	const isAskedForBoth = source === "onboarding" || source === "gate";
	const missing = ENGINES.filter((engine) => isAskedForBoth || !isAssigned[engine]);
	return missing.length > 0 ? missing : ENGINES;
}

const configure = (role: EngineRole | undefined): SetupPage =>
	role ? { step: "configure", role } : { step: "confirm" };
const route = (role: EngineRole | undefined): SetupPage =>
	role ? { step: "route", role } : { step: "confirm" };

/** Ready-made set-ups hold both engines, so whoever needs only one isn't asked. */
export const firstPage = (roles: readonly EngineRole[]): SetupPage =>
	roles.length > 1 ? { step: "mode" } : route(roles[0]);

/** Null: the flow is left. Whoever goes on from the ready-made set-ups chooses by hand. */
export function turnPage(
	page: SetupPage,
	direction: "next" | "back",
	{ roles, mode }: { roles: readonly EngineRole[]; mode: WizardMode },
): SetupPage | null {
	const isNext = direction === "next";
	switch (page.step) {
		case "mode":
			if (!isNext) return null;
			return mode === "basic" ? { step: "tiers" } : route(roles[0]);
		case "tiers":
			return isNext ? route(roles[0]) : firstPage(roles);
		case "route": {
			if (isNext) return configure(page.role);
			const before = roles[roles.indexOf(page.role) - 1];
			if (before) return configure(before);
			return roles.length > 1 ? { step: "mode" } : null;
		}
		case "configure":
			return isNext ? route(roles[roles.indexOf(page.role) + 1]) : route(page.role);
		case "confirm":
			return isNext ? null : configure(roles.at(-1));
	}
}
