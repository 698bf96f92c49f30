import type { TFunction } from "i18next";
import { expect, test } from "vitest";
import type { Platform } from "#types/platform.ts";
import { describeMicError } from "./describeMicError.ts";

const named = (name: string) => Object.assign(new Error("Oh"), { name });
/** The key's last part and what the text gets. */
const t = ((key: string, values?: Record<string, string>) =>
	[key.split(".").at(-1), ...(values ? [values.settingsPath, values.privacyPath, values.error] : [])].join(
		" ",
	)) as unknown as TFunction;

test.each<[unknown, Platform, string]>([
	[undefined, "linux", "accessFailed"],
	[named("NotFoundError"), "linux", "noMicrophones linuxSound linuxPrivacy Oh"],
	[named("SecurityError"), "win32", "permissionDenied windowsMicrophone windowsMicrophone Oh"],
	[named("AbortError"), "darwin", "couldNotStart defaultSound defaultPrivacy Oh"],
	[new Error("No audio input"), "linux", "noActiveInput linuxSound linuxPrivacy No audio input"],
	[new Error(""), "linux", "unknown linuxSound linuxPrivacy unknownFallback"],
])("%s on %s", (error, platform, text) => {
	expect(describeMicError(error, t, platform)).toBe(text);
});
