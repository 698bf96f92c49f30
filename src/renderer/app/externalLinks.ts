import type { MouseEvent } from "react";
import { inBackground } from "#utils/lib/inBackground.ts";
import { bridge } from "./bridge.ts";
import { logger } from "./logger.ts";

/** For links that must not lead the window itself away. The main process opens web and mail addresses only. */
export const createExternalLinkHandler = (url: string) => (event: MouseEvent) => {
	event.preventDefault();
	inBackground(logger, "Opening a link", bridge.openExternal(url));
};
