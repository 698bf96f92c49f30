/** Until the first run has its screens, windows behave as if it were completed; nothing is stored, so it still comes later. */
export const IS_ONBOARDING_BUILT: boolean = false;
