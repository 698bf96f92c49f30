/*
 * Leads through the pages of the model set-up and reports a single result at the end. `turnPage`
 * decides which page follows; `goOn` first does what leaving the current page calls for. Edits
 * gather in `drafts`, one for each engine, and reach the settings when "Next" leaves a configure
 * page. Going another way afterwards restores what was in use when the flow began. Presets take a
 * shorter path: their page ends the flow itself, and their install lives outside this component,
 * so it goes on when the flow is gone.
 */
import { ArrowRight, Check } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { useLocalCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { areRequiredModelsAssigned, syncModelsIncompleteFlag } from "#renderer/catalogue/modelGate.ts";
import { isPresetInstalling, usePresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { downloadJobs } from "#renderer/catalogue/useDownloadJobs.ts";
import { useMachineRecommendation } from "#renderer/catalogue/useMachineRecommendation.ts";
import { useModelPresets } from "#renderer/catalogue/useModelPresets.ts";
import { flushPendingSecrets } from "#renderer/settings/secretHandOff.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { ModelWizardOptions, ModelWizardResult } from "#types/modelWizard.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { isSttAssigned } from "#utils/catalogue/isSttAssigned.ts";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";
import { isRouteAvailable } from "#utils/catalogue/presets/engineRoutes.ts";
import { type EngineDraft, isDraftComplete } from "#utils/onboarding/engineForm.ts";
import {
	firstPage,
	resolveWizardRoles,
	type SetupPage,
	turnPage,
	type WizardMode,
} from "#utils/onboarding/modelSetup.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { readDraft, writeDraft } from "./drafts.ts";
import { type DraftUpdate, EngineConfigureStep } from "./EngineConfigureStep.tsx";
import { ModeSelectStep } from "./ModeSelectStep.tsx";
import { RouteSelectStep } from "./RouteSelectStep.tsx";
import { SetupConfirmStep } from "./SetupConfirmStep.tsx";
import type { StepFooter } from "./stepFooter.ts";
import { TierSelectStep } from "./TierSelectStep.tsx";

interface ModelSetupFlowProps extends ModelWizardOptions {
	/** Anything but "default": the host has buttons of its own. */
	footer?: string;
	/** Else only who didn't ask for the set-up can skip it. */
	showSkip?: boolean;
	onResult: (result: ModelWizardResult) => void;
	/** Back from the first page, which else is the first of all. */
	onExit?: () => void;
	className?: string;
}

/** From no models to a working pair of engines. What is chosen by hand holds from each "Next" on. */
export function ModelSetupFlow(props: ModelSetupFlowProps) {
	const { role, source, footer = "default", onResult, onExit, className } = props;
	// An opening with source "engine" gets no skip button unless the host asks for one.
	const { showSkip = source === "onboarding" || source === "gate" } = props;
	const { t } = useTranslation();
	const recommendation = useMachineRecommendation();
	const tiers = useLocalCatalogStore((catalogue) => catalogue.tiers);
	const install = usePresetInstall();
	// The install as it was on mounting. A preset that was in force by then isn't news; one that
	// ends later comes as another object, which is what `isInstalled` looks for.
	const [installBefore] = useState(install);
	const isInstalling = install.status === "installing";
	/** While another page was shown, else the flow would be over. */
	const isInstalled = install !== installBefore && install.isInForce;
	// Subscribes to the whole store, so that `canGoOn` is judged again when a setting changes.
	const settings = useSettingsStore();
	const { active } = useModelPresets();
	/** Whoever comes back in the first run goes on with it. Later its models may be gone, which is why somebody is here. */
	const inForce = source === "onboarding" ? active?.id : undefined;

	// Settled once: the answer depends on what is assigned, which this flow changes, and the pages
	// must not shift under the user.
	const [roles] = useState(() => {
		const state = getSettings();
		return resolveWizardRoles(
			{ role, source },
			{ speech: isSttAssigned(state), text: isTextAgentAssigned(state) },
		);
	});
	const [mode, setMode] = useState<WizardMode>(settings.modelWizardMode);
	// A running install is shown first, whatever page the roles would start with.
	const [page, setPage] = useState<SetupPage>(() =>
		isPresetInstalling() ? { step: "tiers" } : firstPage(roles),
	);
	// With both roles to set up, text starts without a route, so that it can take over the one of
	// speech. If speech goes "onDevice", text becomes "onDevice" too, unless a route was chosen
	// for it in the meantime.
	const [drafts, setDrafts] = useState<Record<EngineRole, EngineDraft>>(() => {
		const text = readDraft("text");
		return { speech: readDraft("speech"), text: roles.length > 1 ? { ...text, route: null } : text };
	});
	// A ref, so that a second ending within the same render is stopped as well.
	const isOver = useRef(false);
	/** What "Next" has put in force, while its page is left. */
	const written = useRef<Partial<Record<EngineRole, string>>>({});
	// What `takeBack` returns to, so it has to be read before anything is written.
	const [before] = useState(() => ({ speech: whoHears(getSettings()), text: getTextReader() }));
	// Keeps `takeBack` from touching an engine that this flow hasn't changed.
	const isChosenHere = useRef({ speech: false, text: false });

	const turn = (direction: "next" | "back"): void => {
		const next = turnPage(page, direction, { roles, mode });
		// On entering a configure page its edits are a mere draft again. If the old text stayed,
		// `configure` could write them to the settings before "Next".
		if (next?.step === "configure") delete written.current[next.role];
		// No page in that direction means the end: forwards the flow is completed, backwards the
		// host takes over.
		if (next) setPage(next);
		else if (direction === "next") void finish({ completed: true });
		else {
			syncModelsIncompleteFlag();
			onExit?.();
		}
	};
	// Ends the flow once; later calls do nothing. The flag and `modelsIncomplete` are worked out
	// after the keys are flushed, just before the result goes out.
	const finish = async (result: Pick<ModelWizardResult, "completed" | "skipped">): Promise<void> => {
		if (isOver.current) return;
		isOver.current = true;
		await flushPendingSecrets(); // whoever hears the result may use the new keys at once
		syncModelsIncompleteFlag();
		const modelsIncomplete = !areRequiredModelsAssigned();
		onResult({ completed: false, skipped: false, ...result, modelsIncomplete });
	};
	/** Nobody has to wait here for the model that they are downloading. */
	const skip = () => {
		// While a preset installs, its own models are on the way, so nothing is picked here.
		const draft = page.step === "configure" && !isPresetInstalling() && drafts[page.role];
		if (draft && draft.route === "onDevice") {
			const { localEngine, localModels } = draft;
			const jobs = [...downloadJobs.store.getState().jobs.values()];
			// Job ids begin with the engine, as in "whisper:". A Map keeps the order of insertion,
			// so the last match is the one added last.
			const model = jobs.findLast(({ id }) => id.startsWith(`${localEngine}:`))?.modelId;
			if (model) writeDraft(page.role, { ...draft, localModels: { ...localModels, [localEngine]: model } });
		}
		void finish({ skipped: true });
	};
	/** Whoever goes another way has left what was chosen on the first one. */
	const takeBack = (engine: EngineRole) => {
		if (!isChosenHere.current[engine]) return;
		// Cleared first, so that a second call can't overwrite what is assigned after this one.
		isChosenHere.current[engine] = false;
		if (engine === "speech") assignSpeech(before.speech);
		else assignTextAgent(before.text);
	};
	const useProvider = () => {
		setMode("advanced");
		settings.setModelWizardMode("advanced");
		// Preselects the route in the draft alone; the settings change once its configure page is
		// left by "Next".
		change("speech", (draft) => ({ ...draft, route: "ownProvider" }));
		turn("next");
	};
	// Builds on the latest drafts, so that two changes before a render both hold.
	const change = (engine: EngineRole, update: DraftUpdate) =>
		setDrafts((all) => ({ ...all, [engine]: update(all[engine]) }));
	/** A model may arrive after "Next", even after the end. It is used unless somebody has chosen others since. */
	const configure = (engine: EngineRole, update: DraftUpdate) => {
		change(engine, update);
		// The draft as stored in the settings, not the preset of the same name above.
		const inForce = readDraft(engine);
		// Equal text means that nobody has changed this engine since "Next", so the update goes to
		// the settings too. Otherwise it stays in the draft. Before "Next" there is no text to
		// match, and nothing is written.
		if (written.current[engine] === JSON.stringify(inForce)) writeDraft(engine, update(inForce));
	};

	const goOn = (): void => {
		// The tiers page has no next page from here: leaving it during an install, or with a
		// preset from before, ends the flow with `completed` false.
		if (page.step === "tiers") return void finish({ completed: isInstalled });
		if (page.step === "mode") {
			settings.setModelWizardMode(mode);
			// Choosing "basic" drops what was configured by hand for these roles earlier in this
			// flow.
			if (mode === "basic") roles.forEach(takeBack);
		}
		// Picking the same route again keeps the engine's settings; another one takes them back
		// before its own page is filled in.
		if (page.step === "route" && drafts[page.role].route !== readDraft(page.role).route) takeBack(page.role);
		if (page.step === "configure") {
			const draft = drafts[page.role];
			writeDraft(page.role, draft);
			isChosenHere.current[page.role] = true;
			// Read back rather than taken from `draft`, because `configure` compares it with
			// another reading of the settings.
			written.current[page.role] = JSON.stringify(readDraft(page.role));
			// Most people want both in the same place.
			if (page.role === "speech") change("text", (text) => ({ ...text, route: text.route ?? draft.route }));
		}
		turn("next");
	};
	// Whether "Next" is enabled. The skip button doesn't ask this.
	const canGoOn = (): boolean => {
		switch (page.step) {
			case "tiers":
				// In the first run an install may go on in the background. From elsewhere it has
				// to be done first.
				return isInstalled || inForce !== undefined || (source === "onboarding" && isInstalling);
			case "route": {
				const { route } = drafts[page.role];
				return route !== null && isRouteAvailable(route);
			}
			case "configure":
				return isDraftComplete(drafts[page.role], settings);
			case "mode":
			case "confirm":
				return true;
		}
	};

	// On the first page "Back" appears only if the host gave an `onExit` to lead to.
	const canGoBack = onExit !== undefined || turnPage(page, "back", { roles, mode }) !== null;
	const isLast = page.step === "confirm";
	// With a footer other than "default" a page gets the class name but no buttons.
	const frame: StepFooter = {
		className,
		...(footer === "default" && {
			back: canGoBack && <Button onClick={() => turn("back")}>{t("common.back")}</Button>,
			next: (
				<span className="flex gap-2">
					{showSkip && !isLast && (
						<Button look="quiet" onClick={skip}>
							{t("common.skip")}
						</Button>
					)}
					<Button
						look="primary"
						icon={isLast ? Check : undefined}
						disabled={!canGoOn()}
						title={
							page.step === "tiers" && isInstalling && canGoOn()
								? t("modelWizard.tiers.continueInBackground")
								: undefined
						}
						onClick={goOn}
					>
						{t(isLast ? "modelWizard.finish" : "common.next")}
						{!isLast && <Icon of={ArrowRight} size="sm" />}
					</Button>
				</span>
			),
		}),
	};
	switch (page.step) {
		case "mode":
			return <ModeSelectStep selected={mode} onSelect={setMode} {...frame} />;
		case "tiers":
			// An install that ends while this page is shown completes the flow at once, without a
			// press of "Next".
			return (
				<TierSelectStep
					tiers={tiers}
					inForce={inForce}
					onInstalled={() => void finish({ completed: true })}
					onUseCloud={useProvider}
					{...frame}
				/>
			);
		case "route":
			// The key gives each role a page of its own, so no local state passes from speech to
			// text.
			return (
				<RouteSelectStep
					key={page.role}
					role={page.role}
					selected={drafts[page.role].route}
					onSelect={(route) => change(page.role, (draft) => ({ ...draft, route }))}
					recommendation={recommendation}
					{...frame}
				/>
			);
		case "configure":
			// Goes through `configure`, not `change`, because a download may answer after this
			// page is left. The key matters here too: the tab of a form must not outlive its role.
			return (
				<EngineConfigureStep
					key={page.role}
					role={page.role}
					draft={drafts[page.role]}
					onChange={(update) => configure(page.role, update)}
					{...frame}
				/>
			);
		case "confirm":
			// The choices are already stored by now, so "Finish" just flushes the keys and
			// reports.
			return <SetupConfirmStep {...frame} />;
	}
}
