import type { Row } from "#bridge/define.ts";
import { buildBridge } from "./buildBridge.ts";
import { dragWindow } from "./dragWindow.ts";
import { guardPage } from "./guardPage.ts";
import { routeFetch } from "./pageFetch.ts";
import { createPageTransport } from "./pageTransport.ts";

/** What the main process tells every page as it begins. */
declare const pageValues: object;

/** Gives the page its `appBridge`. Pages of other origins get nothing. */
export function installBridge(tables: readonly Record<string, Row>[]): void {
	if (location.origin !== "https://app.invalid" || window !== window.top) return;
	const transport = createPageTransport();
	guardPage(transport);
	dragWindow(transport);
	routeFetch(transport);
	const bridge = buildBridge(tables, transport, {
		getPathForFile: (file: File) => transport.pathOf(file),
		getPlatform,
		getBuildSettings: () => pageValues,
		listens: transport.listen,
	});
	Object.defineProperty(window, "appBridge", { value: bridge, enumerable: true });
}

/** The name that the main process knows the system by. */
function getPlatform(): string {
	if (navigator.userAgent.includes("Mac OS")) return "darwin";
	return navigator.userAgent.includes("Windows") ? "win32" : "linux";
}
