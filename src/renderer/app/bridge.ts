import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

/** The way to the main process. */
export const bridge: AppBridge = window.appBridge ?? standInBridge();
