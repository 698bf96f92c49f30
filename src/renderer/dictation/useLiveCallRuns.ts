import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { LiveCallMeta } from "#types/liveCall.ts";
import { settle } from "#utils/lib/settle.ts";

const isRunning = (meta: LiveCallMeta) => meta.active && meta.status !== "finishing";

/** Whether a recording with a live transcript runs. Asking costs nothing: only windows that watch keep it current. */
export function useLiveCallRuns(): boolean {
	const [runs, setRuns] = useState(false);
	useEffect(() => {
		let isGone = false;
		const stop = bridge.onLiveCallUpdated(({ meta }) => setRuns(isRunning(meta)));
		const read = async () => {
			const answer = await settle(bridge.liveCallGetSnapshot());
			if (!isGone && answer.success) setRuns(isRunning(answer.snapshot.meta));
		};
		void read();
		return () => {
			isGone = true;
			stop();
		};
	}, []);
	return runs;
}
