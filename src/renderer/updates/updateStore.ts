/*
 * Keeps what a window knows of updates in one store, which changes from two sides: events that the
 * main process sends, and answers to the actions called here. The first `join` starts listening
 * and the last one to leave ends it, while each join also reads the present state. An action
 * raises its flag and clears the old error before it asks the bridge; failures of both sides meet
 * in `fail`. `status.updateDownloaded` decides whether a download is still needed and whether an
 * installation may begin.
 */
import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type {
	UpdateCheckResult,
	UpdateInfoResult,
	UpdateResult,
	UpdateStatusResult,
} from "#types/updates.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

/**
 * How long an installation may go on without ending the application before it counts as failed.
 */
const QUIT_LIMIT_MS = 10_000;

export interface UpdateState {
	status: UpdateStatusResult;
	/** The version that is offered. */
	info: UpdateInfoResult | null;
	/** Per cent. */
	downloadProgress: number;
	isChecking: boolean;
	isDownloading: boolean;
	isInstalling: boolean;
	/** This version may no longer be used. */
	forceUpdate: boolean;
	error: Error | null;
}
/**
 * These are keys of the state, so `fail` can turn a list of them straight into a change.
 */
type Work = "isChecking" | "isDownloading" | "isInstalling";
type UpdatesBridge = Pick<
	AppBridge,
	| "getUpdateStatus"
	| "getUpdateInfo"
	| "checkForUpdates"
	| "downloadUpdate"
	| "installUpdate"
	| "onUpdateAvailable"
	| "onUpdateNotAvailable"
	| "onUpdateDownloaded"
	| "onUpdateDownloadProgress"
	| "onUpdateError"
>;

const START: UpdateState = {
	status: {
		updateAvailable: false,
		updateDownloaded: false,
		isDevelopment: false,
		forceUpdate: false,
		policySource: null,
		minVersion: null,
	},
	info: null,
	downloadProgress: 0,
	isChecking: false,
	isDownloading: false,
	isInstalling: false,
	forceUpdate: false,
	error: null,
};
/**
 * `Object()` makes null and undefined readable here instead of throwing. `{ message: "No
 * connection" }` becomes an error with that text; a value without a text message is written out
 * whole, so null reads "null".
 */
const asError = (value: unknown): Error => {
	if (value instanceof Error) return value;
	const { message } = Object(value) as { message?: unknown };
	return new Error(typeof message === "string" ? message : String(value));
};
/** The bridge of a plain browser has no updates. */
const required = <T>(request: Promise<T> | undefined): Promise<T> =>
	request ?? Promise.reject(new Error("Updates are not available in this window"));

/** What this window knows of updates; every part of it that shows them shares one store. */
export function createUpdateStore(main: UpdatesBridge) {
	const store = createStore<UpdateState>(() => START);
	const { getState, setState } = store;
	// Merges into the status, where a plain `setState` would replace the nested object and lose
	// the fields that aren't named.
	const setStatus = (status: Partial<UpdateStatusResult>, rest: Partial<UpdateState> = {}) =>
		setState((state) => ({ ...rest, status: { ...state.status, ...status } }));
	// Shared by all installations, so that a later one replaces the limit of the one before.
	let quitTimer: ReturnType<typeof setTimeout>;

	/** A failure may come twice, as an event and as the answer: it stays the same error. */
	const fail = (reason: unknown, ended: Work[]) => {
		// Keeping the known object means that whoever compares errors by identity sees no second
		// one. Actions set the error to null first, so the same message in a later attempt is a
		// new error.
		const [known, error] = [getState().error, asError(reason)];
		const flags = Object.fromEntries(ended.map((work) => [work, false]));
		setState({ ...flags, error: known?.message === error.message ? known : error });
	};

	/** An offer that says nothing about it leaves a required update required. */
	const takeOffer = (offer: UpdateInfoResult | null, status: Partial<UpdateStatusResult>) => {
		// `??` and not `||`: an explicit false has to end the requirement, and only a missing
		// value falls back to the known one.
		const forceUpdate = offer?.forceUpdate ?? getState().forceUpdate;
		setStatus({ ...status, forceUpdate }, { forceUpdate, info: offer ?? getState().info });
	};
	const listen = () =>
		joinStops([
			main.onUpdateAvailable((_event, offer) => takeOffer(offer, { updateAvailable: true })),
			main.onUpdateNotAvailable(() => {
				const { status, forceUpdate, info } = getState();
				// A version that is required or already downloaded stays on offer, together with
				// its info, even when a check finds nothing newer.
				const isKept = forceUpdate || status.updateDownloaded;
				setStatus(
					{ updateAvailable: isKept, forceUpdate },
					{ info: isKept ? info : null, isChecking: false },
				);
			}),
			main.onUpdateDownloaded((_event, offer) => {
				takeOffer(offer, { updateDownloaded: true });
				setState({ downloadProgress: 100, isDownloading: false, isInstalling: false });
			}),
			main.onUpdateDownloadProgress((_event, progress) =>
				setState({ downloadProgress: progress?.percent ?? 0, isDownloading: true }),
			),
			main.onUpdateError((_event, error) => fail(error, ["isChecking", "isDownloading", "isInstalling"])),
		]);
	const seed = async () => {
		const status = await main.getUpdateStatus();
		// The status is replaced as a whole and sets the requirement; the info read after it can
		// only add to that, never take it away.
		if (status) setState({ status, forceUpdate: Boolean(status.forceUpdate) });
		const info = await main.getUpdateInfo();
		if (info) setState({ info, forceUpdate: info.forceUpdate || getState().forceUpdate });
	};

	let users = 0;
	let stop = () => {};
	/** The events are listened to while anything shows updates. */
	const join = () => {
		// Only the step from 0 to 1 starts listening. After everybody has left, the next user
		// starts it again.
		if (users++ === 0) stop = listen();
		// Events that came while nobody listened are lost, so the state has to be read anew.
		inBackground(logger, "Reading the state of updates", seed);
		return () => {
			// Each returned function may be called only once, or it would count out a user who is
			// still there.
			if (--users === 0) stop();
		};
	};

	/** The failure is shown from the store, and the caller hears of it, too. */
	const endIn = (work: Work) => (error: unknown) => {
		// Throwing again also ends the action at its `await`: the lines after it run only with an
		// answer.
		fail(error, [work]);
		throw error;
	};
	return {
		store,
		join,
		checkForUpdates: async (): Promise<UpdateCheckResult> => {
			setState({ isChecking: true, error: null });
			const found = await required(main.checkForUpdates()).catch(endIn("isChecking"));
			const { updateAvailable, policySource = null, minVersion = null } = found;
			// Unlike an offer that comes as an event, a check that says nothing of it ends the
			// requirement.
			const forceUpdate = Boolean(found.forceUpdate);
			const info: UpdateInfoResult = {
				version: found.version ?? found.latestVersion,
				releaseNotes: found.releaseNotes,
				releaseDate: found.releaseDate,
				files: found.files,
				forceUpdate,
				source: policySource ?? undefined,
				minVersion,
			};
			// A downloaded update stays available when the check finds nothing. The info changes
			// only with a newer version; otherwise `false` is spread, which adds nothing.
			setStatus(
				{
					updateAvailable: updateAvailable || getState().status.updateDownloaded,
					forceUpdate,
					policySource,
					minVersion,
				},
				{ isChecking: false, forceUpdate, ...(updateAvailable && { info }) },
			);
			return found;
		},
		downloadUpdate: async (): Promise<UpdateResult> => {
			if (getState().status.updateDownloaded) return { success: true, message: "Update already downloaded" };
			setState({ isDownloading: true, downloadProgress: 0, error: null });
			const answer = await required(main.downloadUpdate()).catch(endIn("isDownloading"));
			// After a success `isDownloading` stays true, since the answer doesn't end it: the
			// "downloaded" event does. A manual installation is no error, as the caller shows the
			// guide instead.
			if (!answer.success) {
				const error = answer.manualInstall ? null : new Error(answer.message);
				setState({ isDownloading: false, downloadProgress: 0, error });
			}
			return answer;
		},
		installUpdate: async (): Promise<UpdateResult> => {
			// Thrown before the state is touched, so this one reaches only the caller and not the
			// store's `error`.
			if (!getState().status.updateDownloaded) throw new Error("No update available to install");
			setState({ isInstalling: true, error: null });
			const answer = await required(main.installUpdate()).catch(endIn("isInstalling"));
			if (!answer.success) setState({ isInstalling: false, error: new Error(answer.message) });
			clearTimeout(quitTimer);
			quitTimer = setTimeout(() => {
				// A refusal or an error event has lowered the flag by now, and its message must
				// not be replaced by the one about time.
				if (!getState().isInstalling) return;
				const message = "Install timed out. Please restart the app manually to apply the update.";
				setState({ isInstalling: false, error: new Error(message) });
			}, QUIT_LIMIT_MS);
			return answer;
		},
		clearError: () => setState({ error: null }),
	};
}
