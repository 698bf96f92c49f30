/*
 * Lists the ready-made set-ups, graded for this machine, and installs the one that is pressed. A
 * press goes through choose, which may first ask for a second press, and then to installPreset;
 * progress comes back through the install hooks and is handed to the card it belongs to. The
 * preset store outlives this component, so a run begun earlier is picked up again when the list is
 * shown. Where the machine looks too weak, a banner offers the cloud.
 */
import { CloudOff, HardDrive } from "lucide-react";
import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { forgetWantedPreset, installPreset, usePresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { useHardwareProfile } from "#renderer/catalogue/useHardwareProfile.ts";
import { useTierInstall } from "#renderer/catalogue/useTierInstall.ts";
import { Button, LinkButton } from "#renderer/ui/Button.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { useFirstMoment } from "#renderer/ui/useFirstMoment.ts";
import type { ResolvedModelTier } from "#utils/catalogue/catalogueRecords.ts";
import { adviseCloudFallback } from "#utils/catalogue/grading/cloudFallbackAdvice.ts";
import { needsPerformanceWarning } from "#utils/catalogue/grading/sustainedLoad.ts";
import { tierToPreset } from "#utils/catalogue/presets/modelPresets.ts";
import { type GradedTier, gradeTier } from "#utils/onboarding/gradeTier.ts";
import type { StepFooter } from "./stepFooter.ts";
import { TierCard } from "./TierCard.tsx";

/**
 * Stands in for a live install state on the card of a set-up that is in force without a run of its
 * own.
 */
const INSTALLED = { stage: "done", percent: 100, error: null } as const;

interface TierSelectStepProps extends StepFooter {
	tiers: readonly ResolvedModelTier[];
	/** The one that is here and used, maybe since an earlier start. */
	inForce: string | undefined;
	/** Called while the list is shown: whoever has gone on is left in peace. */
	onInstalled: () => void;
	onUseCloud: () => void;
}
/** Ready-made set-ups: one press installs all that dictation needs. */
export function TierSelectStep(props: TierSelectStepProps) {
	const { tiers, inForce, onInstalled, onUseCloud, ...footer } = props;
	const { t } = useTranslation();
	const machine = useHardwareProfile();
	// Grades again when the tiers or the machine's profile change, not on each step of a download.
	const graded = useMemo(() => tiers.map((tier) => gradeTier(tier, machine)), [tiers, machine]);
	const advice = adviseCloudFallback(graded.map(({ fit }) => fit.verdict));
	const { stage, percent, error, cancel } = useTierInstall();
	// The id of the preset that the store holds, if there is one. Comparing it with tier ids
	// counts on tierToPreset keeping the id.
	const begun = usePresetInstall(({ preset }) => preset?.id);
	// An initial value only: a run that was begun goes before the set-up in force, and later
	// changes in the store don't move the user's selection.
	const [selected, setSelected] = useState(begun ?? inForce);
	const [warned, setWarned] = useState<string>();
	const list = useRef<HTMLDivElement>(null);
	const isInstalling = stage === "speech" || stage === "text";
	// The text changes when a warning moves to another card or an install begins or ends, for
	// example from "undefined false" to "low false". The step from speech to text leaves it as it
	// is.
	const firstMoment = useFirstMoment({ of: `${warned} ${isInstalling}` });

	// A demanding tier takes two presses. The first finds warned different from the id, stores it
	// and returns; the second finds them equal, clears the warning and installs. A press on
	// another demanding tier in between moves the warning there, so that one needs its own second
	// press.
	const choose = async ({ tier, impact }: GradedTier) => {
		if (isInstalling) return;
		setSelected(tier.id);
		if (needsPerformanceWarning(impact) && warned !== tier.id) return setWarned(tier.id);
		setWarned(undefined);
		await installPreset(tierToPreset(tier));
	};
	// Gives the effect the latest onInstalled without listing it as a dependency, so the
	// subscription is made once.
	const tellInstalled = useEffectEvent(onInstalled);
	useEffect(
		() =>
			usePresetInstall.subscribe(({ isInForce }, before) => {
				// Reacts to the change alone: a preset that was in force before the list opened
				// reports nothing. The returned unsubscribe ends the reports when the list goes
				// away.
				if (isInForce && !before.isInForce) tellInstalled();
			}),
		[],
	);

	// Stands below all hooks, because React needs them to run in the same order on each render,
	// with or without tiers.
	if (tiers.length === 0) {
		return (
			<WizardFrame
				title={t("modelWizard.tiers.title")}
				description={t("modelWizard.tiers.empty")}
				{...footer}
			>
				<Button className="justify-self-start" onClick={onUseCloud}>
					{t("modelWizard.tiers.useCloud")}
				</Button>
			</WizardFrame>
		);
	}
	// The way to the cloud is offered once: in the banner when there is advice, otherwise as a
	// link below the list. Either is disabled during an install.
	return (
		<WizardFrame
			title={t("modelWizard.tiers.title")}
			description={t("modelWizard.tiers.description")}
			{...footer}
		>
			{advice !== "none" && (
				<Banner icon={advice === "noDisk" ? HardDrive : CloudOff} tone="warning">
					<b className="font-semibold">{t(`modelWizard.tiers.cloudAdvice.${advice}.title`)}</b>
					<p className="text-sm">{t(`modelWizard.tiers.cloudAdvice.${advice}.body`)}</p>
					<div className="mt-2 flex flex-wrap gap-2">
						<Button size="sm" disabled={isInstalling} onClick={onUseCloud}>
							{t("modelWizard.tiers.cloudAdvice.action")}
						</Button>
						<Button size="sm" look="quiet" onClick={() => list.current?.scrollIntoView({ block: "start" })}>
							{t("modelWizard.tiers.cloudAdvice.installAnyway")}
						</Button>
					</div>
				</Banner>
			)}
			<div ref={list} className="grid gap-3" {...firstMoment}>
				{graded.map((entry) => {
					const { id } = entry.tier;
					// Live progress belongs to this card alone. If the same tier is also in force,
					// the live state goes first; after a cancelled run the card no longer looks
					// selected.
					const isOwn = begun === id;
					return (
						<TierCard
							key={id}
							graded={entry}
							isSelected={selected === id && !(isOwn && stage === "cancelled")}
							isDisabled={isInstalling && !isOwn}
							isWarning={warned === id}
							install={isOwn ? { stage, percent, error } : id === inForce ? INSTALLED : null}
							onChoose={() => void choose(entry)}
							onCancel={() => {
								forgetWantedPreset(); // else the next window that opens would go on with it
								void cancel();
							}}
						/>
					);
				})}
			</div>
			{advice === "none" && (
				<LinkButton className="justify-self-start" disabled={isInstalling} onClick={onUseCloud}>
					{t("modelWizard.tiers.useCloud")}
				</LinkButton>
			)}
		</WizardFrame>
	);
}
