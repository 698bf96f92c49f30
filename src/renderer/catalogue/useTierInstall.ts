import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { createTierInstall } from "./tierInstall.ts";
import { downloadJobs } from "./useDownloadJobs.ts";

const { store, ...actions } = createTierInstall(bridge, downloadJobs);
export const { install: installModels, leave: leaveModels } = actions;
export const isInstallCancelled = (): boolean => store.getState().stage === "cancelled";

/** The window's one install: it goes on, and is seen again, when a screen has gone and come back. */
export const useTierInstall = () => ({ ...useStore(store), ...actions });
