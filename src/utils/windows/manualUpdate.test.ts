/*
 * Covers the choice of updating by hand, the check of the mirror address and the shell commands
 * built from it. An unusable mirror falls back to the configured one, whereas an unusable artifact
 * path yields no command at all.
 */
import { expect, test } from "vitest";
import { buildManualUpdateInstruction, resolveMirrorUrl, shouldUseManualUpdate } from "./manualUpdate.ts";

// Only a literal false for downloads counts; leaving it out, as in the last row, does not.
test.each([
	["downloads are off, whatever else holds", { platform: "win32", downloadEnabled: false }, true],
	["macOS, where updates by hand are on", { platform: "darwin", enabled: true, downloadEnabled: true }, true],
	["macOS, where they are off", { platform: "darwin", enabled: false, downloadEnabled: true }, false],
	["another system", { platform: "win32", enabled: true, downloadEnabled: true }, false],
	["nothing said of downloads", { platform: "linux" }, false],
])("by hand: %s", (_case, input, expected) => {
	expect(shouldUseManualUpdate(input)).toBe(expected);
});

/**
 * Asked of the function itself, so the test holds whichever mirror is configured.
 */
const fallback = resolveMirrorUrl(undefined);
// Characters are checked before parsing, because the URL parser drops line breaks and would accept
// the address with "\nrm".
test.each([
	["https://get.corvalen.test:8443/linux//", "https://get.corvalen.test:8443/linux"],
	["http://127.0.0.1:9/feed/", "http://127.0.0.1:9/feed"],
	["http://get.corvalen.test", fallback], // anybody on the way could change the script
	["https://get.corvalen.test/$(id)", fallback],
	["https://get.corvalen.test\nrm", fallback],
	["ftp://get.corvalen.test", fallback],
	["get.corvalen.test", fallback],
])("the mirror %j", (address, expected) => {
	expect(resolveMirrorUrl(address)).toBe(expected);
});

/**
 * Its trailing slash must go, or the commands would contain a double one.
 */
const mirrorUrl = "https://get.corvalen.test/";
test("the commands for macOS and Linux", () => {
	expect(buildManualUpdateInstruction({ platform: "darwin", mirrorUrl })).toEqual({
		kind: "command",
		command: "curl -fsSL https://get.corvalen.test/install.sh | bash",
	});
	// The first AppImage in list order wins, whatever its case, after trimming.
	const files = [{ url: "a.deb" }, { url: " linux/Corvalen-2.0.0.APPIMAGE " }, { url: "b.AppImage" }];
	expect(buildManualUpdateInstruction({ platform: "linux", mirrorUrl, files })).toEqual({
		kind: "download",
		command:
			"curl -fL -o ~/Downloads/Corvalen.AppImage https://get.corvalen.test/linux/Corvalen-2.0.0.APPIMAGE" +
			" && chmod +x ~/Downloads/Corvalen.AppImage",
	});
});

// The full address consists of permitted characters, so only the scheme check refuses it. Segments
// are compared with %2e decoded, which makes "%2E." count as "..".
test.each([
	["no AppImage", "linux", "a.deb"],
	["from the root", "linux", "/a.AppImage"],
	["out of the mirror", "linux", "x/../../a.AppImage"],
	["out of the mirror, written otherwise", "linux", "x/%2E./%2e%2e/a.AppImage"],
	["from elsewhere", "linux", "https://evil.test/a.AppImage"],
	["with a second command", "linux", "a;id.AppImage"],
	["another system", "win32", "a.AppImage"],
])("no command: %s", (_case, platform, url) => {
	expect(buildManualUpdateInstruction({ platform, mirrorUrl, files: [{ url }] })).toEqual({
		kind: "none",
		command: null,
	});
});
