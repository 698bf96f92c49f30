import type { AppBridge } from "#bridge/appBridge.ts";

/** The way to the main process. Members may be missing: all of them where the page is opened in a plain browser. */
export const bridge: Partial<AppBridge> = window.appBridge ?? {};
