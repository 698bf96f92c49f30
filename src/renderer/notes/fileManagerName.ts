import { getCachedPlatform } from "#renderer/app/platform.ts";

const names = { darwin: "Finder", win32: "Explorer", linux: "Files" };

/** For "Show in …". */
export const fileManagerName = (): string => names[getCachedPlatform()];
