/*
 * Sets the application's own name on macOS first, then looks for an icon that loads and hands it
 * to the Dock and the About panel. Without a usable icon the name stays set, but neither of those
 * two is touched. On other platforms nothing happens.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { terminal } from "#helpers/app/terminal.ts";
import type { Shell, ShellImage } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

const APP_DISPLAY_NAME = "Corvalen";

/** macOS shows a program under the name and icon of whatever runs it, unless told otherwise. */
export function applyMacBranding({ app, system }: Pick<Shell, "app" | "system">): void {
	if (app.platform !== "darwin") return;
	app.setName(APP_DISPLAY_NAME);
	const icon = loadMacIconSafely({ app, system });
	if (!icon) return;
	app.setDockIcon(icon.image);
	app.setAbout({ name: APP_DISPLAY_NAME, version: app.version, iconPath: icon.path });
}

function loadMacIconSafely({
	app,
	system,
}: Pick<Shell, "app" | "system">): { image: ShellImage; path: string } | null {
	for (const path of getAppIconCandidates(app)) {
		if (!existsSync(path)) continue;
		try {
			const image = system.imageFromFile(path);
			// A file that exists may still yield an empty image; the loop then moves on to the
			// next candidate, as it does after an exception.
			if (!image.isEmpty) return { image, path };
		} catch (error) {
			terminal.warn("[branding] Failed to load dock icon candidate", path, errorMessage(error));
		}
	}
	return null;
}

function getAppIconCandidates({ appPath, resourcesPath }: Shell["app"]): string[] {
	const inAssets = join("src", "assets");
	const folders = [
		join(appPath, inAssets),
		...(resourcesPath ? [join(resourcesPath, inAssets), resourcesPath] : []),
	];
	// The file type outranks the folder: with `/a` and `/r`, `icon.icns` is tried in
	// `/a/src/assets`, `/r/src/assets` and `/r` before `icon.png` is tried in the same three.
	return ["icon.icns", "icon.png"].flatMap((name) => folders.map((folder) => join(folder, name)));
}
