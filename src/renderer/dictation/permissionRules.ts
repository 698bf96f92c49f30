/** Only the microphone is required: without the others, text waits on the clipboard. */
export const areRequiredPermissionsMet = (micGranted: boolean): boolean => micGranted;

export const ACCESSIBILITY_SKIPPED_KEY = "accessibilitySkipped";
/** The user went on without accessibility, and isn't asked for it again. */
export const isAccessibilitySkipped = (): boolean =>
	localStorage.getItem(ACCESSIBILITY_SKIPPED_KEY) === "true";
