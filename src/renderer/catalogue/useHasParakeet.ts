import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Whether this computer has the engine for Parakeet's models. It comes with none of them, and without it none is of use. */
export function useHasParakeet(): boolean {
	const [hasParakeet, setHasParakeet] = useState(false);
	useEffect(
		() =>
			inBackground(logger, "Looking for Parakeet's engine", async () =>
				setHasParakeet((await bridge.checkParakeetInstallation()).installed),
			),
		[],
	);
	return hasParakeet;
}
