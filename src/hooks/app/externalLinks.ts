import type { MouseEvent } from "react";
import { bridge } from "#renderer/app/bridge.ts";

/** The main process opens web and mail addresses only. */
export function openExternalLink(url: string): void {
	if (bridge.openExternal) void bridge.openExternal(url);
	else window.open(url, "_blank", "noopener,noreferrer");
}
export const createExternalLinkHandler = (url: string) => (event: MouseEvent) => {
	event.preventDefault();
	openExternalLink(url);
};
