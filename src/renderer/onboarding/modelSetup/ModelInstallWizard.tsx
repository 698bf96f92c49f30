/*
 * Hosts the model set-up flow in its own window, which is hidden and shown again rather than built
 * anew. The first opening is described by the address of the page, later ones by an event from the
 * bridge. The flow waits for the settings but not for the catalogues, which are refreshed in the
 * background. When it ends or is backed out of, `leave` notes that, which decides whether the next
 * opening starts it afresh.
 */
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { useCloudCatalogStore, useLocalCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { isPresetInstalling } from "#renderer/catalogue/presetInstall.ts";
import { useProviderModelsStore } from "#renderer/catalogue/providerModelsStore.ts";
import { onSettingsReady } from "#renderer/settings/neighbours.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { WindowControls } from "#renderer/windows/WindowControls.tsx";
import type { ModelWizardOptions } from "#types/modelWizard.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { ModelSetupFlow } from "./ModelSetupFlow.tsx";

const given = (name: keyof ModelWizardOptions) => new URLSearchParams(location.search).get(name);
/**
 * Read once, as the module loads; without parameters it is both roles, asked for from "engine".
 */
const asked = { role: given("role") ?? "both", source: given("source") ?? "engine" } as ModelWizardOptions;

/** The built-in catalogue serves until these have answered. */
const refreshCatalogues = () =>
	Promise.all(
		[useLocalCatalogStore.getState().hydrate, useCloudCatalogStore.getState().hydrate].map((load) => load()),
	).then(() => useProviderModelsStore.getState().init());

/** The model set-up in a window of its own. */
export default function ModelInstallWizard() {
	const { t } = useTranslation();
	const [isReady, setIsReady] = useState(false);
	// `count` is the key of the flow: raising it from 0 to 1 throws away the old pages and drafts
	// and mounts a new flow.
	const [opening, setOpening] = useState({ ...asked, count: 0 });
	// A ref, since the listener below is made once and would go on seeing the first value of a
	// state.
	const isLeft = useRef(false);
	const isMac = getCachedPlatform() === "darwin";

	useEffect(() => {
		onSettingsReady("The model set-up", () => setIsReady(true)); // its keys come from the main process
		inBackground(logger, "Reading the catalogues", refreshCatalogues());
		// What the bridge returns serves as the cleanup of the effect.
		return bridge.onModelWizardOpened((options) => {
			// During an install the running flow stays as it is, unless it has already reported an
			// ending; then a new one has to start.
			if (isPresetInstalling() && !isLeft.current) return; // it was only out of sight
			isLeft.current = false;
			// Options that the event leaves out keep their value from the opening before.
			setOpening(({ count, ...before }) => ({ ...before, ...options, count: count + 1 }));
		});
	}, []);
	// Marked at once, without waiting for the bridge, so that an opening that comes right after
	// already gets a new flow.
	const leave = (ending: Promise<unknown>) => {
		isLeft.current = true;
		inBackground(logger, "Closing the model set-up", ending);
	};
	return (
		<div className="grid h-screen grid-rows-[var(--size-titlebar)_minmax(0,1fr)] border border-border-strong bg-background">
			<header
				className={classes(
					"flex items-center justify-between select-none [-webkit-app-region:drag]",
					isMac ? "ps-20" : "ps-4",
				)}
			>
				<b className="truncate font-semibold">{t("modelWizard.title")}</b>
				{!isMac && <WindowControls showMaximize={false} />}
			</header>
			<main className="grid min-h-0 border-t border-border bg-surface">
				{isReady ? (
					<ModelSetupFlow
						key={opening.count}
						role={opening.role}
						source={opening.source}
						onResult={(result) => leave(bridge.finishModelWizard(result))}
						onExit={() => leave(bridge.hideModelWizard())}
					/>
				) : (
					<div className="grid place-items-center" role="status" aria-label={t("common.loading")}>
						<Spinner size="lg" className="text-primary" />
					</div>
				)}
			</main>
		</div>
	);
}
