import { IS_ONBOARDING_BUILT } from "#config/isOnboardingBuilt.ts";

const LAST_STEP = 3;

export const isOnboardingCompleted = (): boolean =>
	!IS_ONBOARDING_BUILT || localStorage.getItem("onboardingCompleted") === "true";
export const completeOnboarding = (): void => localStorage.setItem("onboardingCompleted", "true");
export const isOnboardingBegun = (): boolean => localStorage.getItem("onboardingCurrentStep") !== null;

/** At the last step people try dictation out, so the overlay must be there. */
export function isOverlayWanted(): boolean {
	const step = Number.parseInt(localStorage.getItem("onboardingCurrentStep") ?? "0", 10);
	return isOnboardingCompleted() || step >= LAST_STEP;
}
