import { isHostedAuthConfigured } from "#renderer/account/accountState.ts";

/** The steps of the first run; stored is the place in this list. */
export const ONBOARDING_STEPS = ["login", "setup", "permissions", "activation"] as const;
const LAST_STEP = ONBOARDING_STEPS.length - 1;
/** Without an address to sign in to it begins at the set-up. */
export const FIRST_STEP = isHostedAuthConfigured ? 0 : 1;

export const STEP_KEY = "onboardingCurrentStep";
export function readOnboardingStep(stored: string | null): number {
	const step = Number.parseInt(stored ?? "", 10) || 0;
	return Math.min(LAST_STEP, Math.max(FIRST_STEP, step));
}

export const isOnboardingCompleted = (): boolean => localStorage.getItem("onboardingCompleted") === "true";
export const completeOnboarding = (): void => localStorage.setItem("onboardingCompleted", "true");
export const isOnboardingBegun = (): boolean => localStorage.getItem(STEP_KEY) !== null;

const storedStep = () => readOnboardingStep(localStorage.getItem(STEP_KEY));

/** The first run asks for models already. */
export const isChoosingModels = (): boolean =>
	!isOnboardingCompleted() && storedStep() <= ONBOARDING_STEPS.indexOf("setup");
/** At the last step people try dictation out, so the overlay must be there. */
export const isOverlayWanted = (): boolean => isOnboardingCompleted() || storedStep() === LAST_STEP;
