import type { TFunction } from "i18next";
import type { Platform } from "#types/platform.ts";

const KINDS = {
	NotFoundError: "noMicrophones",
	NotAllowedError: "permissionDenied",
	SecurityError: "permissionDenied",
	NotReadableError: "couldNotStart",
	AbortError: "couldNotStart",
} as const;
const isKnown = (name: unknown): name is keyof typeof KINDS => Object.hasOwn(KINDS, String(name));

/** Where each system keeps the choice of a microphone, and who may use it. */
const PATHS = {
	darwin: { sound: "defaultSound", privacy: "defaultPrivacy" },
	win32: { sound: "windowsMicrophone", privacy: "windowsMicrophone" },
	linux: { sound: "linuxSound", privacy: "linuxPrivacy" },
} as const;

/** Why the microphone didn't open, and where that can be put right. */
export function describeMicError(error: unknown, t: TFunction, platform: Platform): string {
	if (!(error instanceof Object)) return t("hooks.permissions.micErrors.accessFailed");
	const { name, message = "" } = error as Partial<Error>;
	const hasNoInput = /no audio input|not available/i.test(message);
	const kind = isKnown(name) ? KINDS[name] : hasNoInput ? "noActiveInput" : "unknown";
	return t(`hooks.permissions.micErrors.${kind}`, {
		settingsPath: t(`hooks.permissions.paths.${PATHS[platform].sound}`),
		privacyPath: t(`hooks.permissions.paths.${PATHS[platform].privacy}`),
		error: message || t("hooks.permissions.micErrors.unknownFallback"),
	});
}
