import type { MouseEvent } from "react";
import { inBackground } from "#utils/lib/inBackground.ts";
import { bridge } from "./bridge.ts";
import { logger } from "./logger.ts";

/** The main process opens web and mail addresses only. */
function openExternalLink(url: string): void {
	if (bridge.openExternal) inBackground(logger, "Opening a link", bridge.openExternal(url));
	else window.open(url, "_blank", "noopener,noreferrer");
}
/** For links that must not lead the window itself away. */
export const createExternalLinkHandler = (url: string) => (event: MouseEvent) => {
	event.preventDefault();
	openExternalLink(url);
};
