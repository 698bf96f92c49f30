import { useEffect, useState } from "react";
import { inBackground } from "#utils/lib/inBackground.ts";
import { bridge } from "./bridge.ts";
import { logger } from "./logger.ts";

type AppChannel = Awaited<ReturnType<typeof bridge.getAppChannel>>;

// Once per window
let known: AppChannel | undefined;

/** Production until it is known, so that nothing meant for developers flashes up in a build for everybody. */
export function useAppChannel() {
	const [channel, setChannel] = useState<AppChannel>(known ?? "production");
	useEffect(() => {
		if (known) return;
		inBackground(logger, "Asking for the release channel", async () => {
			known = await bridge.getAppChannel();
			setChannel(known);
		});
	}, []);
	return { channel, isProduction: channel === "production" };
}
