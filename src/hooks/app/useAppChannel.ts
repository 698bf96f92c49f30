import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";

const CHANNELS = ["development", "staging", "production"] as const;
type AppChannel = (typeof CHANNELS)[number];

let known: AppChannel | undefined;

async function askChannel(): Promise<AppChannel> {
	try {
		const answer = String((await bridge.getAppChannel?.()) ?? "");
		known = CHANNELS.find((channel) => channel === answer.trim().toLowerCase());
	} catch {
		known = undefined; // the next component asks again
	}
	return known ?? "production";
}

/** "production" until the main process has answered, so that what only developers see never flashes up. */
export function useAppChannel() {
	const [channel, setChannel] = useState<AppChannel>(known ?? "production");
	useEffect(() => {
		if (known) return;
		let isGone = false;
		void askChannel().then((answer) => {
			if (!isGone) setChannel(answer);
		});
		return () => {
			isGone = true;
		};
	}, []);
	return { channel, isProduction: channel === "production" };
}
