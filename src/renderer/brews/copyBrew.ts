import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { NoteBrew } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** As Markdown. */
export const copyBrew = ({ content }: Pick<NoteBrew, "content">): void =>
	inBackground(logger, "Copying a summary", bridge.writeClipboard(content));
