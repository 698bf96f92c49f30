import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { tell } from "#renderer/dictation/tell.ts";
import type { LiveCallSnapshot } from "#types/liveCall.ts";
import { settle } from "#utils/lib/settle.ts";
import { applyLiveCallUpdate } from "#utils/meetings/liveCallSnapshot.ts";

type LiveCallBridge = Pick<
	AppBridge,
	"onLiveCallUpdated" | "liveCallGetSnapshot" | "liveCallWatch" | "liveCallUnwatch"
>;

/** This window's copy of the live transcript, one for all its views. It is kept only while one of them asks for it. */
export function createLiveCallCopy(main: LiveCallBridge) {
	const store = createStore<{ call: LiveCallSnapshot | null }>(() => ({ call: null }));
	let followers = 0;
	let watchers = 0;
	let isWatching = false;
	let reading: object | null = null;
	let stop = () => {};

	/** Changes that come before the answer are in it. */
	const read = async (ask: () => ReturnType<LiveCallBridge["liveCallGetSnapshot"]>) => {
		const mine = {};
		reading = mine;
		const answer = await settle(ask());
		if (reading !== mine) return;
		reading = null;
		if (answer.success) store.setState({ call: answer.snapshot });
	};
	const listen = () => {
		const stopUpdates = main.onLiveCallUpdated((update) => {
			if (reading) return;
			const call = applyLiveCallUpdate(store.getState().call, update);
			if (call === "stale") void read(main.liveCallGetSnapshot);
			else store.setState({ call });
		});
		document.addEventListener("visibilitychange", syncWatch);
		stop = () => {
			stopUpdates();
			document.removeEventListener("visibilitychange", syncWatch);
			reading = null;
		};
	};
	/** Each pass costs time or money: nobody watches in a window that can't be seen. */
	const syncWatch = () => {
		const isWanted = watchers > 0 && document.visibilityState === "visible";
		if (isWanted === isWatching) return;
		isWatching = isWanted;
		if (isWanted) void read(main.liveCallWatch);
		else tell("The live transcript is still watched", main.liveCallUnwatch());
	};

	return {
		store,
		/** With `watch` the main process keeps it current. */
		follow({ watch }: { watch: boolean }): () => void {
			const isFirst = followers++ === 0;
			if (isFirst) listen();
			if (watch) watchers++;
			syncWatch();
			if (isFirst && !reading) void read(main.liveCallGetSnapshot);
			return () => {
				if (watch) watchers--;
				syncWatch();
				if (--followers === 0) stop();
			};
		},
	};
}
