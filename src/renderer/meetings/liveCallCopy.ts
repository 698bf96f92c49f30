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
		stop = () => {
			stopUpdates();
			reading = null;
		};
	};

	return {
		store,
		/** With `watch` the main process keeps it current. */
		follow({ watch }: { watch: boolean }): () => void {
			const isFirst = followers++ === 0;
			if (isFirst) listen();
			if (watch && watchers++ === 0) void read(main.liveCallWatch);
			else if (isFirst) void read(main.liveCallGetSnapshot);
			return () => {
				if (watch && --watchers === 0) tell("The live transcript is still watched", main.liveCallUnwatch());
				if (--followers === 0) stop();
			};
		},
	};
}
