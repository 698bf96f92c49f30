/*
 * Draws one ready-made set-up: its two models with their sizes, three meters, and whatever is
 * going on with its installation. It keeps no state. The parent grades the tier, decides what is
 * selected, disabled or warned about, and passes the install state in; presses go back through
 * onChoose and onCancel. The warning, the progress and the outcome are separate blocks at the
 * card's end, each with its own condition.
 */
import { Check, CircleAlert, type LucideIcon, MessageSquareText, Mic, TriangleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { TierInstallState } from "#renderer/catalogue/tierInstall.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Card } from "#renderer/ui/Card.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { WorkProgress } from "#renderer/ui/WorkProgress.tsx";
import { describeDownloadError } from "#utils/catalogue/describeDownloadError.ts";
import { qualityLabelKey } from "#utils/catalogue/grading/qualityTier.ts";
import { LOAD_IMPACT_METER } from "#utils/catalogue/grading/sustainedLoad.ts";
import { FIT_METER } from "#utils/catalogue/modelFacts.ts";
import { formatGigabytes, type GradedTier, speechModelLabel } from "#utils/onboarding/gradeTier.ts";
import { MeterRow, type MeterTone } from "./MeterRow.tsx";

/** The more pips, the harder for the machine. */
const TONES = ["muted", "success", "warning", "destructive"] as const satisfies MeterTone[];

/** A card may reach below the window's edge, and the next press on it would mean "install" without a warning seen. */
const reveal = (element: HTMLElement | null) => element?.scrollIntoView({ block: "nearest" });

interface TierCardProps {
	/**
	 * The tier with all that was worked out about it for this machine; the card only turns it into
	 * words and pips.
	 */
	graded: GradedTier;
	/**
	 * Also a condition for the lines about success and failure, which stay hidden on a card that
	 * isn't selected. The progress is shown regardless.
	 */
	isSelected: boolean;
	/** Another one is being installed. */
	isDisabled: boolean;
	/** It was chosen once, and would keep the machine busy. */
	isWarning: boolean;
	/** Of this one; null while nothing has happened to it. */
	install: Pick<TierInstallState, "stage" | "percent" | "error"> | null;
	/**
	 * Called by a press on the card and by the "install anyway" button alike. The parent tells a
	 * first press from a confirming one.
	 */
	onChoose: () => void;
	onCancel: () => void;
}
/** A speech and a language model that are installed together. */
export function TierCard(props: TierCardProps) {
	const { graded, isSelected, isDisabled, isWarning, install, onChoose, onCancel } = props;
	const { tier, fit, impact, downloadBytes, quality } = graded;
	const { t, i18n } = useTranslation();
	/** Hosted set-ups bring their own words. */
	const say = (key: string | undefined, text: string) =>
		key ? t(key as "modelWizard.tiers.low.name", { defaultValue: text }) : text;
	// A tier with neither a key nor a text of its own yields "", and the paragraph is left out.
	const tagline = say(tier.taglineKey, tier.tagline ?? "");
	// Undefined while install is null, so that no progress or outcome is drawn.
	const stage = install?.stage;
	// The pips are the number of filled marks and also the index into TONES, so they have to stay
	// within 0 to 3. With 2 pips, two of three marks are filled and the tone is "warning".
	const load = FIT_METER[fit.verdict];
	// Follows the same rule as the load above, but rates the impact of running the models instead
	// of how they fit.
	const running = LOAD_IMPACT_METER[impact];

	// A plain function and not a component, as it needs just the language from this render. The
	// label is for screen readers; sighted users have the icon. A long name is cut off, while the
	// size next to it keeps its full width.
	const model = (icon: LucideIcon, label: string, name: string, sizeBytes: number) => (
		<span className="flex min-w-0 items-center gap-2">
			<Icon of={icon} size="sm" />
			<span className="visually-hidden">{label}</span>
			<span className="truncate">{name}</span>
			<span className="shrink-0 text-muted tabular-nums">{formatGigabytes(sizeBytes, i18n.language)}</span>
		</span>
	);
	// A set-up that exceeds the machine is dimmed but can still be pressed, and is no longer
	// dimmed once selected; isDisabled is what shuts a card. The function reveal lives outside the
	// component, so its identity stays the same and React calls it when a block appears, not on
	// each render: the window scrolls once and doesn't fight the user while the percentage
	// changes.
	return (
		<Card
			title={say(tier.nameKey, tier.name || tier.id)}
			end={
				<span className="tabular-nums">
					{t("modelWizard.tiers.download", { size: formatGigabytes(downloadBytes, i18n.language) })}
				</span>
			}
			isChosen={isSelected}
			isDisabled={isDisabled}
			onChoose={onChoose}
			className={isDisabled || (fit.verdict === "exceeds" && !isSelected) ? "opacity-60" : undefined}
		>
			{tagline && <p className="text-sm text-muted">{tagline}</p>}
			<div className="flex flex-wrap gap-x-5 gap-y-1 text-sm">
				{model(
					Mic,
					t("modelWizard.tiers.speech"),
					speechModelLabel(tier.sttKind, tier.stt.name || tier.sttModelId),
					tier.stt.sizeBytes,
				)}
				{model(
					MessageSquareText,
					t("modelWizard.tiers.language"),
					tier.llm.name || tier.llmModelId,
					tier.llm.sizeBytes,
				)}
			</div>
			<dl className="facts grid grid-cols-[repeat(3,9rem)] gap-x-4">
				<MeterRow
					label={t("models.quality.label")}
					filled={quality}
					total={4}
					tone="primary"
					value={t(qualityLabelKey(quality))}
				/>
				<MeterRow
					label={t("models.load.label")}
					filled={load.pips}
					total={3}
					tone={TONES[load.pips]}
					value={t(load.labelKey)}
				/>
				<MeterRow
					label={t("models.impact.label")}
					filled={running.pips}
					total={3}
					tone={TONES[running.pips]}
					value={t(running.labelKey)}
				/>
			</dl>
			{isWarning && (
				<footer ref={reveal} className="scroll-mb-4">
					<Icon of={TriangleAlert} size="sm" className="text-warning" />
					<span className="grow text-sm" role="status">
						{t(`modelWizard.tiers.disclaimer.${impact === "hot" ? "hot" : "warm"}`)}
					</span>
					<Button size="sm" onClick={onChoose}>
						{t("modelWizard.tiers.installAnyway")}
					</Button>
				</footer>
			)}
			{(stage === "speech" || stage === "text") && (
				<div ref={reveal} className="relative scroll-mb-4">
					<WorkProgress
						title={t(
							stage === "speech"
								? "modelWizard.tiers.installingSpeech"
								: "modelWizard.tiers.installingLanguage",
						)}
						percent={install?.percent}
						onCancel={onCancel}
					/>
				</div>
			)}
			{isSelected && stage === "error" && (
				<p className="flex items-center gap-2 text-sm text-destructive" role="alert">
					<Icon of={CircleAlert} size="sm" />
					{t("modelWizard.tiers.installFailed")} {install?.error && describeDownloadError(t, install.error)}
				</p>
			)}
			{isSelected && stage === "done" && (
				<p className="flex items-center gap-2 text-sm text-success" role="status">
					<Icon of={Check} size="sm" />
					{t("modelWizard.tiers.installed")}
				</p>
			)}
		</Card>
	);
}
