import type { AppBridge } from "#bridge/appBridge.ts";

declare global {
	interface Window {
		/** Missing only when a page is opened outside the application. */
		appBridge: AppBridge;
	}
}
