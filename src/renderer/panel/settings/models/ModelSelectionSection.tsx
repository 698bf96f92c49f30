/*
 * Shows which engines are in use and, below, two tabs for choosing them: one for speech, one for
 * text. The parent owns the open tab; without one, speech is shown. On mounting it starts
 * following open choices and loads the hosted models. `ActiveModels` reads the settings directly,
 * so its lines change with whatever the tabs or the preset menu put in force. The settings page
 * keeps this section mounted while it is hidden, so the effects don't start again on each visit.
 */
import { type ReactNode, useEffect } from "react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import type { ModelSubTab } from "#config/settingsSections.ts";
import { logger } from "#renderer/app/logger.ts";
import { followOpenChoices } from "#renderer/catalogue/chooseEngines.ts";
import { ModelPresetMenu } from "#renderer/catalogue/ModelPresetMenu.tsx";
import { useProviderModelsStore } from "#renderer/catalogue/providerModelsStore.ts";
import { useLanguageReadiness, useSpeechReadiness } from "#renderer/catalogue/useSpeechReadiness.ts";
import { WaitingLine } from "#renderer/catalogue/WaitingLine.tsx";
import { useDictationCaptureInFlight } from "#renderer/dictation/dictationCaptureStore.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { SectionHead } from "#renderer/ui/Rows.tsx";
import { Tabs } from "#renderer/ui/Tabs.tsx";
import { MODEL_ROLES } from "#utils/catalogue/engineRole.ts";
import { entryOf } from "#utils/catalogue/presets/engineRoutes.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { LanguageTab } from "./LanguageTab.tsx";
import { SpeechTab } from "./SpeechTab.tsx";

const text = "settingsPage.modelSelection";

interface ModelSelectionSectionProps {
	tab: ModelSubTab | undefined;
	onTabChange: (tab: ModelSubTab) => void;
}
/** The engines of everything: what hears, and what works with words. */
export default function ModelSelectionSection({ tab = "stt", onTabChange }: ModelSelectionSectionProps) {
	const { t } = useTranslation();
	// Passed as the effect itself, so whatever it returns serves as its cleanup on unmounting.
	useEffect(followOpenChoices, []);
	useEffect(() => {
		inBackground(logger, "Loading the hosted models", () => useProviderModelsStore.getState().init());
	}, []);
	// Puts the note on what a tab applies to above its engine, the same way for both tabs.
	const page = (note: "appliesToStt" | "appliesToLlm", engine: ReactNode) => (
		<>
			<p className="text-sm text-muted">{t(`${text}.${note}`)}</p>
			{engine}
		</>
	);
	return (
		<>
			<SectionHead title={t(`${text}.title`)} description={t(`${text}.description`)} />
			<ActiveModels onTabChange={onTabChange} />
			<Tabs
				label={t(`${text}.title`)}
				value={tab}
				onChange={onTabChange}
				panelClassName="grid gap-3"
				tabs={[
					{
						value: "stt",
						label: t(`${text}.tabs.stt`),
						content: page("appliesToStt", <SpeechTab />),
					},
					{
						value: "llm",
						label: t(`${text}.tabs.llm`),
						content: page("appliesToLlm", <LanguageTab />),
					},
				]}
			/>
		</>
	);
}

/**
 * When a preset lacks a key, the menu names the role, and `MODEL_ROLES` turns that into the tab
 * where the key can be entered.
 */
function ActiveModels({ onTabChange }: Pick<ModelSelectionSectionProps, "onTabChange">) {
	const { t } = useTranslation();
	const hearer = useSettingsStore(useShallow(whoHears));
	const reader = useSettingsStore(useShallow(selectTextReader));
	// Only used for a local provider: the route "parakeet" gives "NVIDIA", any other route
	// "Whisper".
	const localEngine = hearer.route === "parakeet" ? "NVIDIA" : "Whisper";
	// Services that aren't local are shown by their provider id as it is stored.
	const speechEngine = hearer.provider === "local" ? localEngine : hearer.provider;
	const textEngine = reader.provider === "local" ? t("studio.engine.local") : entryOf(reader.provider);
	const speechModel = hearer.model || hearer.address; // which may choose the model itself
	const textModel = reader.model || reader.address;
	// With neither model nor address the line stays empty instead of becoming an engine name with
	// a dot and nothing after it. The drawing below then says that no model is selected.
	const lines = {
		speech: speechModel && `${speechEngine} · ${speechModel}`,
		text: textModel && `${textEngine} · ${textModel}`,
	};
	// Both hooks are called here, once each, because hooks may not be called inside the loop that
	// draws the two roles.
	const waiting = { speech: useSpeechReadiness(), text: useLanguageReadiness() };
	return (
		<div className="panel mb-3">
			<div className="setting">
				<div>
					<b className="font-semibold">{t(`${text}.activeBannerTitle`)}</b>
					{(["speech", "text"] as const).map((role) => (
						<small key={role} className="wrap-anywhere">
							{t(`${text}.tabs.${MODEL_ROLES[role]}`)}:{" "}
							<span className="text-foreground">{lines[role] || t(`${text}.noModelSelected`)}</span>
							<WaitingLine waiting={waiting[role]} />
						</small>
					))}
				</div>
				<ModelPresetMenu
					className="w-72"
					captureInFlight={useDictationCaptureInFlight()}
					onNeedsKey={(of) => onTabChange(MODEL_ROLES[of])}
				/>
			</div>
		</div>
	);
}
