import type { WindowManager } from "./windowManager.ts";

/** The application menu is still to come; until then its keys do nothing. */
export function installAppMenu(_menu: { windowManager: WindowManager }): void {}
