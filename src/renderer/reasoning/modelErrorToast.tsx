import type { ReactNode } from "react";
import { i18n } from "#renderer/app/i18n.ts";
import { Button } from "#renderer/ui/Button.tsx";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import { type EngineRole, MODEL_ROLES } from "#utils/catalogue/engineRole.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { getModelErrorGuidance, type ModelErrorInput } from "#utils/reasoning/modelErrorGuidance.ts";
import { openModelSetup } from "./openModelSetup.ts";

/**
 * What went wrong with a model, as advice, with the button that leads to the mend. Null for errors that aren't about
 * models. `context` says what failed.
 */
export function buildModelErrorToast(
	error: ModelErrorInput,
	role: EngineRole,
	{ context }: { context?: string } = {},
): (ToastOptions & { action?: ReactNode }) | null {
	const guidance = getModelErrorGuidance(error);
	if (!guidance) return null;
	const { kind, canFixInSetup, detail } = guidance;
	const advice = i18n.t(`modelErrors.${kind}`);
	return {
		title: context ? i18n.t("modelErrors.withContext", { replace: { context, advice } }) : advice,
		detail: detail && detail !== advice ? detail : undefined,
		variant: "destructive",
		duration: canFixInSetup ? 10_000 : 6000,
		action: canFixInSetup && (
			<Button size="sm" onClick={() => openModelSetup(MODEL_ROLES[role])}>
				{i18n.t("modelErrors.openSetup")}
			</Button>
		),
	};
}

/** Of any failed work of a model: what helps comes first, what a program or server said itself is folded below. */
export const modelNotice = (
	context: string,
	message: string | null | undefined,
	role: EngineRole,
): ToastOptions =>
	buildModelErrorToast({ message }, role, { context }) ?? {
		title: context,
		detail: message ?? undefined,
		variant: "destructive",
	};

/** The same in one line, for places that show text alone. */
export function buildModelErrorMessage(error: ModelErrorInput, { withDetail = true } = {}): string | null {
	const guidance = getModelErrorGuidance(error);
	if (!guidance) return null;
	const { kind, canFixInSetup, detail } = guidance;
	const parts = [i18n.t(`modelErrors.${kind}`)];
	if (canFixInSetup) parts.push(i18n.t("modelErrors.whereToFix"));
	const isProvider = !kind.startsWith("localEngine");
	if (withDetail && detail && isProvider) parts.push(i18n.t("modelErrors.providerSaid", { detail }));
	return joinSentences(...parts);
}
