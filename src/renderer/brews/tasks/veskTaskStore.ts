/*
 * Keeps one list of VeskTasks per window and holds it in step with the main process. A full read
 * replaces the list, while events and answers go through putAction, which replaces by id or
 * appends. The factory takes its bridge as an argument, so tests can build a store of their own;
 * the instance below subscribes as soon as the module is loaded, and components read it through
 * useActions.
 */
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ActionItem } from "#types/store.ts";
import { taskText } from "#utils/brews/taskText.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { settle } from "#utils/lib/settle.ts";

type VeskTasksBridge = Pick<
	AppBridge,
	"getActions" | "setDefaultAction" | "onActionCreated" | "onActionUpdated" | "onActionDeleted"
>;

/** The VeskTasks in their order, as every window has them. */
export function createVeskTasks(main: VeskTasksBridge) {
	const store = createStore<{ actions: readonly ActionItem[] }>(() => ({ actions: [] }));
	/** A new one comes last. */
	const putAction = (action: ActionItem) =>
		store.setState(({ actions }) => ({
			actions: actions.some(({ id }) => id === action.id)
				? actions.map((known) => (known.id === action.id ? action : known))
				: [...actions, action],
		}));
	async function loadActions(): Promise<void> {
		try {
			// The state is set after the answer has come, so the old list stays visible during the
			// read and after a failed one.
			store.setState({ actions: await main.getActions() });
		} catch (error) {
			logger.warn("The VeskTasks could not be read", { error: errorMessage(error) }, "notes");
		}
	}
	async function setDefaultActionId(id: number): Promise<void> {
		const changed = await settle(main.setDefaultAction(id));
		if (!changed.success) return logger.warn("No other default VeskTask", changed, "notes");
		// The former default is written too, or two tasks would be marked. Either may be absent.
		for (const action of [changed.previous, changed.action]) if (action) putAction(action);
	}
	// Call it once for each store; the subscriptions are meant to last as long as the window.
	function initializeActionSync(): void {
		main.onActionCreated(putAction);
		main.onActionUpdated(putAction);
		main.onActionDeleted(({ id }) =>
			store.setState(({ actions }) => ({ actions: actions.filter((action) => action.id !== id) })),
		);
	}
	return { store, putAction, loadActions, setDefaultActionId, initializeActionSync };
}

// One for each window.
const tasks = createVeskTasks(bridge);
tasks.initializeActionSync();
export const { putAction, loadActions, setDefaultActionId } = tasks;
/**
 * Each change makes a new array, so components render again just when the list was replaced.
 */
export const useActions = (): readonly ActionItem[] => useStore(tasks.store, ({ actions }) => actions);

export const getActionDisplayName = (action: ActionItem): string => taskText(i18n, action, "name");
export const getActionDisplayDescription = (action: ActionItem): string =>
	taskText(i18n, action, "description");
