/*
 * Lists the presets, each a pairing of a speech engine with a text engine, and switches to the one
 * that is picked. A picked row runs `apply`, which judges the preset by the models installed here
 * and hands `chooseEngines` the step that either assigns both engines or starts an installation.
 * Below the list stand the progress of a running installation and a form that saves the engines in
 * use as a new preset. The installed models are read again whenever the catalogue's revision or
 * the set of download jobs changes.
 */
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import "#renderer/ui/select.css";
import { Check, ChevronDown, Download, KeyRound, Layers, Plus, Trash2 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Input } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { List } from "#renderer/ui/List.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import {
	createPresetId,
	hearerOf,
	type ModelPreset,
	type PresetReadiness,
	readerOf,
} from "#utils/catalogue/presets/modelPresets.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { loadInstalledModels, NO_MODELS } from "./canWorkHere.ts";
import { useLocalCatalogStore } from "./catalogueStores.ts";
import { assignEngines, chooseEngines, findOpenRole } from "./chooseEngines.ts";
import { installPreset, turnAwayFromPreset, usePresetInstall } from "./presetInstall.ts";
import {
	captureCurrentPreset,
	choiceOf,
	deleteUserPreset,
	describePresetReadiness,
	saveUserPreset,
} from "./presetSettings.ts";
import { useDownloadJobs } from "./useDownloadJobs.ts";
import { presetLabel, useModelPresets } from "./useModelPresets.ts";
import { useTierInstall } from "./useTierInstall.ts";

interface ModelPresetMenuProps {
	/** While somebody speaks, the engines stay. */
	captureInFlight?: boolean;
	/** After each switch. */
	onApplied?: () => void;
	/** In place of it, when a key is missing: the preset is in force as soon as that is typed in the settings. */
	onNeedsKey?: (of: EngineRole) => void;
	className?: string;
}
/** Switches both engines at once. Models that aren't here are fetched first, and those in use stay until then. */
export function ModelPresetMenu({ captureInFlight = false, className, ...on }: ModelPresetMenuProps) {
	const { t } = useTranslation();
	const { presets, active } = useModelPresets();
	const { installed, isLoading } = useInstalled();
	const readinessOf = (preset: ModelPreset) => describePresetReadiness(preset, installed);
	const list = useRef<HTMLDivElement>(null);
	// `which` narrows the selector: "[aria-current=true]" looks for the active preset's row, and
	// nothing at all gives the first row. The result is empty while the list isn't drawn.
	const findRow = (which = "") => list.current?.querySelector<HTMLElement>(`.item-cover${which}`);

	const apply = (preset: ModelPreset) => {
		const readiness = readinessOf(preset);
		// Checked here as well, since the disabled trigger only keeps the list from being opened.
		if (captureInFlight || readiness === "unavailable") return;
		const choice = choiceOf(preset);
		// A preset that merely lacks a key counts as here: its engines can be assigned, and the
		// key is asked for separately.
		const isHere = readiness !== "needsDownload";
		const use = () => {
			// Nothing is assigned on this path, so the engines in use stay while the models are
			// fetched.
			if (!isHere) return inBackground(logger, "Installing a preset", () => installPreset(preset));
			assignEngines(choice);
			turnAwayFromPreset();
		};
		// Looked up before `chooseEngines` runs, so that it tells what was missing at the moment
		// of the choice.
		const open = findOpenRole(choice);
		chooseEngines({ ...choice, use });
		// At most one of the two is called. A preset that still has to be fetched and lacks no key
		// calls neither, because nothing has been switched yet.
		if (open) on.onNeedsKey?.(open);
		else if (isHere) on.onApplied?.();
	};
	const remove = ({ id }: ModelPreset) => {
		findRow()?.focus(); // the button that has it goes
		deleteUserPreset(id);
	};

	return (
		<div className={classes("flex flex-col gap-2", className)}>
			<div className="flex items-center gap-2 text-sm">
				<Icon of={Layers} size="sm" />
				{t("presets.title")}
				{isLoading && <Spinner className="ms-auto" />}
			</div>
			{captureInFlight && (
				<p className="small text-warning" role="status">
					{t("presets.busy")}
				</p>
			)}
			<Popover
				label={t("presets.title")}
				className="select-list"
				findFirstFocus={() => findRow("[aria-current=true]") ?? findRow()}
				trigger={
					<button
						type="button"
						className={classes("input select w-full", captureInFlight && "opacity-50")}
						disabled={captureInFlight}
						aria-label={`${t("presets.title")}: ${active ? presetLabel(active, t) : t("presets.none")}`}
					>
						<span className="truncate">{active ? presetLabel(active, t) : t("presets.none")}</span>
						{active && <ReadinessMark readiness={readinessOf(active)} />}
						<Icon of={ChevronDown} size="sm" />
					</button>
				}
			>
				{(close) => (
					<List ref={list} label={t("presets.title")}>
						{presets.length === 0 && <p className="menu-label">{t("presets.empty")}</p>}
						{presets.map((preset) => {
							// An unavailable preset keeps its row, which then gives the reason for
							// its refusal.
							const readiness = readinessOf(preset);
							return (
								<ItemRow
									key={preset.id}
									title={presetLabel(preset, t)}
									preview={enginesOf(preset)}
									current={preset === active}
									refusal={readiness === "unavailable" ? t("presets.readiness.unavailable") : undefined}
									onOpen={() => {
										close();
										apply(preset);
									}}
									marks={
										<>
											{preset === active && <Icon of={Check} size="sm" />}
											<ReadinessMark readiness={readiness} />
										</>
									}
									actions={
										!preset.builtin && (
											<IconButton
												icon={Trash2}
												label={`${t("presets.delete")}: ${presetLabel(preset, t)}`}
												onClick={() => remove(preset)}
											/>
										)
									}
								/>
							);
						})}
					</List>
				)}
			</Popover>
			<Coming />
			<SavePreset taken={presets} />
		</div>
	);
}

/** What is on this computer; another window may have changed it since the last look. */
function useInstalled() {
	const catalogue = useLocalCatalogStore((state) => state.revision);
	const running = useDownloadJobs().map(({ id }) => id);
	// A text compares by value, although `running` is a new array on each render. With revision 3
	// and jobs a and b it is "3,a,b"; once b ends it becomes "3,a", and the models are read again.
	const revision = [catalogue, ...running].join();
	const [found, setFound] = useState({ installed: NO_MODELS, revision: "" });
	useEffect(() => {
		// A reading begun for an earlier revision must not replace that of a later one.
		let isOver = false;
		void loadInstalledModels().then((installed) => {
			if (!isOver) setFound({ installed, revision });
		});
		return () => {
			isOver = true;
		};
	}, [revision]);
	// The former models stay in use while new ones are read; loading means only that they belong
	// to another revision.
	return { installed: found.installed, isLoading: found.revision !== revision };
}

/** "turbo · gemma-3-4b-it-q4_k_m", or others where the chosen ones have ended. */
function enginesOf({ stt, llm }: ModelPreset): string {
	// A speech engine without a model name is shown by its provider. Of a text model the part
	// after the last slash is shown, so "vendor/some-model" gives "some-model"; an id that ends in
	// a slash is shown whole.
	const hearer = hearerOf(stt);
	const { model } = readerOf(llm);
	return `${hearer.model || hearer.provider} · ${model.split("/").at(-1) || model}`;
}

function ReadinessMark({ readiness }: { readiness: PresetReadiness }) {
	const { t } = useTranslation();
	// The other states get no mark: a ready preset needs none, and the row itself tells of an
	// unavailable one.
	if (readiness !== "needsDownload" && readiness !== "needsKey") return null;
	const needsKey = readiness === "needsKey";
	const words = t(needsKey ? "modelErrors.missingKey" : "modelErrors.modelNotDownloaded");
	return (
		<span role="img" aria-label={words} title={words} className={needsKey ? "text-warning" : "text-muted"}>
			<Icon of={needsKey ? KeyRound : Download} size="sm" />
		</span>
	);
}

/** The preset that is used once its models are here. */
function Coming() {
	const { t } = useTranslation();
	const { preset, status } = usePresetInstall();
	const { percent } = useTierInstall();
	// The hooks stand above this line because React needs them called in the same order on each
	// render. A preset may still be known in another status, so both are checked.
	if (!preset || status !== "installing") return null;
	return (
		<p className="small text-muted">{t("presets.coming", { preset: presetLabel(preset, t), percent })}</p>
	);
}

/**
 * Swaps a button for a small form and back. `isNaming` has three values: null at first, when the
 * button leaves the focus alone; true while the form stands; false after saving or Escape, when
 * the button takes the focus.
 */
function SavePreset({ taken }: { taken: readonly ModelPreset[] }) {
	const { t } = useTranslation();
	/** Null: not yet. The button that comes back has the keyboard again. */
	const [isNaming, setIsNaming] = useState<boolean | null>(null);
	// Kept outside the form, so the text outlives Escape; only saving clears it.
	const [typed, setTyped] = useState("");
	/** Else it could never be chosen again. */
	const isWhole = useSettingsStore(
		(settings) => describePresetReadiness(captureCurrentPreset(settings), NO_MODELS) !== "unavailable",
	);
	const name = typed.trim();
	const save = () => {
		if (!name) return;
		// `taken` holds the built-in presets too, so the new id can't clash with theirs.
		const id = createPresetId(name, taken);
		// The engines are captured now and not when the form opened, so a switch made while typing
		// is included. The id, name and date come after the spread and win over captured ones.
		saveUserPreset({ ...captureCurrentPreset(), id, name, createdAt: new Date().toISOString() });
		// Saved first, so that the active id names a preset that exists.
		useSettingsStore.getState().setActiveModelPresetId(id);
		setTyped("");
		setIsNaming(false);
	};
	if (!isNaming) {
		return (
			<Button
				look="quiet"
				size="sm"
				icon={Plus}
				className="justify-start"
				autoFocus={isNaming === false}
				disabled={!isWhole}
				title={isWhole ? undefined : t("studio.engine.setupNeeded")}
				onClick={() => setIsNaming(true)}
			>
				{t("presets.saveCurrent")}
			</Button>
		);
	}
	return (
		<form
			className="flex gap-2"
			onSubmit={(event) => {
				// Otherwise the browser would submit the form itself and load the page anew.
				event.preventDefault();
				save();
			}}
		>
			<Input
				size="sm"
				className="min-w-0 grow"
				autoFocus
				value={typed}
				placeholder={t("presets.namePlaceholder")}
				aria-label={t("presets.namePlaceholder")}
				onFocus={(event) => event.target.select()} // a next try replaces what Escape has left
				onChange={(event) => setTyped(event.target.value)}
				onKeyDown={(event) => {
					if (event.key !== "Escape") return;
					event.stopPropagation(); // what is around it stays open
					setIsNaming(false);
				}}
			/>
			<Button type="submit" size="sm" disabled={!name}>
				{t("presets.saveAction")}
			</Button>
		</form>
	);
}
