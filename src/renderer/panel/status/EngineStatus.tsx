/*
 * Sums up in one line of the status bar whether speech recognition and the language model are
 * ready, and opens a menu with the details. What is chosen comes from the settings, what is still
 * being waited for from the two readiness hooks; both must be in order for the green dot. From the
 * menu the user gets to the presets, the setup, the matching settings section and, where admitted,
 * the dashboard. These ways out close the menu before they open anything.
 */
import { Activity, Settings, WandSparkles } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { ModelPresetMenu } from "#renderer/catalogue/ModelPresetMenu.tsx";
import { getMissingWizardRoles, isLanguageModelMissing } from "#renderer/catalogue/modelGate.ts";
import { placeOf } from "#renderer/catalogue/placeOf.ts";
import { presetLabel, useModelPresets } from "#renderer/catalogue/useModelPresets.ts";
import { useLanguageReadiness, useSpeechReadiness } from "#renderer/catalogue/useSpeechReadiness.ts";
import { WaitingLine } from "#renderer/catalogue/WaitingLine.tsx";
import { useDictationCaptureInFlight } from "#renderer/dictation/dictationCaptureStore.ts";
import { isViewAdmitted } from "#renderer/panel/views.ts";
import { openModelSetup } from "#renderer/reasoning/openModelSetup.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Dot } from "#renderer/ui/Marks.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import { panel } from "#renderer/windows/panelStore.ts";
import { isSttAssigned } from "#utils/catalogue/isSttAssigned.ts";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";
import type { ReadinessWords } from "#utils/speech/speechReadiness.ts";
import { whoHears } from "#utils/speech/whoHears.ts";

/** The part behind the last "/", unless that is empty. */
const shortName = (name: string): string => name.split("/").at(-1) || name;

/** Whether speech can be recognised, and by what. */
export function EngineStatus() {
	const { t } = useTranslation();
	// The selector builds a new object at each call, so it is compared field by field; without
	// `useShallow` it would look changed every time. The fields must stay plain strings and
	// booleans for that to work, as a nested object made here would differ again.
	const engine = useSettingsStore(
		useShallow((settings) => {
			// The one that hears and the one that reads text are chosen apart from each other and
			// may sit in different places.
			const [hearer, reader] = [whoHears(settings), selectTextReader(settings)];
			const hasReader = isTextAgentAssigned(settings);
			// `isAssigned` speaks of speech alone, `isComplete` also wants the language model.
			// `speech` falls back to the place if no model is named, and `text` is empty without a
			// reader, which the menu shows as not configured.
			return {
				isAssigned: isSttAssigned(settings),
				isComplete: isSttAssigned(settings) && !isLanguageModelMissing(settings),
				speech: hearer.model || placeOf(hearer, t),
				speechPlace: placeOf(hearer, t),
				text: hasReader ? reader.model || "—" : "",
				textPlace: hasReader ? placeOf(reader, t) : "",
				isLocal: hearer.provider === "local",
			};
		}),
	);
	const hasHealthView = useSettingsStore(({ advancedMode: isAdvanced }) =>
		isViewAdmitted("dashboard", { isAdvanced, hasCalendar: false }),
	);
	const speechWaiting = useSpeechReadiness();
	const languageWaiting = useLanguageReadiness();
	// Speech goes first: if both are waiting, the line in the status bar tells of speech, while
	// the menu shows each wait under its own model.
	const waiting = speechWaiting ?? languageWaiting;
	const { active } = useModelPresets();
	const isRecording = useDictationCaptureInFlight();
	// Both are needed: a complete choice may still be waiting, and nothing waiting doesn't make an
	// incomplete choice usable.
	const isReady = engine.isComplete && waiting === null;
	const setUp = t("studio.engine.setupNeeded");
	const none = t("studio.engine.notConfigured");
	// Just the last part, to keep the line short: "group/small-model" becomes "small-model".
	const model = shortName(engine.speech);
	// An active preset goes before the place. For a service, model and place are joined, and the
	// set drops a repetition: with no model named, `speech` is already the place, so "Cloud" is
	// shown once and not as "Cloud · Cloud".
	const ready = active
		? t("studio.engine.presetReady", { preset: presetLabel(active, t), model })
		: engine.isLocal
			? t("studio.engine.localReady", { model })
			: [...new Set([model, engine.speechPlace])].join(" · "); // whether a service answers is known once it is asked
	// A trigger that isn't ready shows the title of what is waited for, provided speech is
	// assigned. Without that, or with nothing to wait for, it asks for the setup.
	return (
		<Popover
			label={t("studio.engine.activeModels")}
			side="top"
			gap={8}
			edge={12}
			className="w-[300px] p-2"
			trigger={
				<button type="button" className="shrink-0" title={t("studio.engine.title")}>
					<Dot tone={isReady ? "success" : "warning"} />
					{isReady ? ready : (engine.isAssigned && waiting?.title) || setUp}
				</button>
			}
		>
			{(close) => (
				<>
					<div className="cluster justify-between px-1 pb-1">
						<b>{t("studio.engine.activeModels")}</b>
						<Button
							size="sm"
							icon={WandSparkles}
							className="ms-auto"
							onClick={() => {
								close();
								// Undefined when speech isn't waiting, which counts as not
								// lacking. The flag decides twice: it goes into the choice of
								// roles to set up, and it picks "gate" over "engine" as the second
								// argument.
								const lacksSpeech = speechWaiting?.isModelMissing;
								openModelSetup(getMissingWizardRoles(lacksSpeech), lacksSpeech ? "gate" : "engine");
							}}
						>
							{t("studio.engine.wizard")}
						</Button>
						<IconButton
							icon={Settings}
							label={t("studio.engine.modelSettings")}
							onClick={() => openSettings(close, "modelSelection")}
						/>
					</div>
					<ModelPresetMenu
						className="border-border border-y px-1 py-2"
						captureInFlight={isRecording}
						onApplied={close}
						onNeedsKey={(of) => openSettings(close, of === "text" ? "llms" : "speechToText")}
					/>
					<Model
						caption={t("studio.engine.stt")}
						name={engine.isAssigned ? engine.speech : none}
						place={engine.isAssigned && engine.speechPlace}
						waiting={speechWaiting}
						settingsLabel={t("studio.engine.sttSettings")}
						openSettings={() => openSettings(close, "speechToText")}
					/>
					<Model
						caption={t("studio.engine.llm")}
						name={engine.text ? shortName(engine.text) : none}
						place={engine.textPlace}
						waiting={languageWaiting}
						settingsLabel={t("studio.engine.llmSettings")}
						openSettings={() => openSettings(close, "llms")}
					/>
					{hasHealthView && (
						<Button
							look="quiet"
							size="sm"
							icon={Activity}
							className="w-full justify-start"
							onClick={() => {
								// Closed first, so the menu doesn't stay open over the view that
								// follows.
								close();
								panel.show("dashboard");
							}}
						>
							{t("studio.engine.systemHealth")}
						</Button>
					)}
				</>
			)}
		</Popover>
	);
}

/**
 * Shared by the buttons of the menu, which hand in the popover's own `close`.
 */
const openSettings = (close: () => void, section: "modelSelection" | "speechToText" | "llms"): void => {
	close();
	panel.openSettings(section);
};

interface ModelProps {
	caption: string;
	name: string;
	/** None without a model. */
	place: string | false;
	/**
	 * Null when this model has nothing to wait for.
	 */
	waiting: ReadinessWords | null;
	settingsLabel: string;
	openSettings: () => void;
}
/**
 * One model in the menu, used for speech and for language alike. Its settings button is merely
 * transparent until the row is hovered or holds the focus, so the keyboard can still reach it.
 */
const Model = ({ caption, name, place, waiting, settingsLabel, openSettings }: ModelProps) => (
	<div className="group flex items-center gap-2 px-1 py-1.5">
		<div className="min-w-0 grow">
			<div className="muted small">{caption}</div>
			<div className="truncate">{name}</div>
			{place && <div className="muted small truncate">{place}</div>}
			<WaitingLine waiting={waiting} />
		</div>
		<IconButton
			icon={Settings}
			label={settingsLabel}
			className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100"
			onClick={openSettings}
		/>
	</div>
);
