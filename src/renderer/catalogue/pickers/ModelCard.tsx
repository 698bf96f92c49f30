/*
 * Draws one model as a card that can be chosen, with its state, facts, badges and, for a model of
 * this computer, a button to download, cancel or delete it. Whether onDownload is given decides
 * between the two kinds, and the rest of the card follows from that. The card holds no download
 * state: a press calls the handler with the model's id, and the parent passes the changed model
 * back in. ModelFacts leaves out what isn't known, and ModelAction picks its text and its handler
 * together.
 */
import { Box, ExternalLink, HardDrive, Trash2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import { createExternalLinkHandler } from "#renderer/app/externalLinks.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { Button, LinkButton } from "#renderer/ui/Button.tsx";
import { Card, Facts, Grade } from "#renderer/ui/Card.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge, Dot, Spinner } from "#renderer/ui/Marks.tsx";
import { useFirstMoment } from "#renderer/ui/useFirstMoment.ts";
import {
	type ModelRole,
	qualityLabelKey,
	qualityTierForModel,
} from "#utils/catalogue/grading/qualityTier.ts";
import { FIT_METER } from "#utils/catalogue/modelFacts.ts";
import type { ModelCardOption } from "./modelCard.ts";
import { Logo } from "./ProviderIcon.tsx";

/**
 * Has no entry for "unknown"; ModelFacts drops that verdict before it looks here.
 */
const LOAD_TONES = {
	fits: "text-success",
	tight: "text-warning",
	exceeds: "text-destructive",
	noDisk: "text-destructive",
};

export interface ModelActions {
	/** Given, it is a model of this computer. */
	onDownload?: (modelId: string) => void;
	/**
	 * Without it a downloaded model has no button at all.
	 */
	onDelete?: (modelId: string) => void;
	onCancelDownload?: (modelId: string) => void;
	isCancelling?: boolean;
}
interface ModelCardProps extends ModelActions {
	model: ModelCardOption;
	role: ModelRole;
	isSelected: boolean;
	isInForce?: boolean;
	onSelect: (modelId: string) => void;
}
export function ModelCard({
	model,
	role,
	isSelected,
	isInForce = true,
	onSelect,
	...actions
}: ModelCardProps) {
	const { t } = useTranslation();
	const {
		value,
		label,
		sizeLabel,
		description,
		detail,
		specUrl,
		icon,
		fit = "unknown",
		fitLabel,
		error,
	} = model;
	// Also makes a selected local card count as settled, which a selected service model doesn't.
	const isLocal = actions.onDownload !== undefined;
	// A service model can be chosen at any time, a local one only once it is on disk; until then
	// the card gets no onChoose. A selected model that isn't here doesn't get the "active" badge
	// either.
	const isHere = !isLocal || model.isDownloaded;
	// Takes away the recommendation, and greys the card unless the model is already on disk. It
	// doesn't block the download.
	const isTooLarge = fit === "exceeds" || fit === "noDisk";
	return (
		<Card
			title={label}
			isChosen={isSelected}
			isSettled={isLocal && isSelected}
			onChoose={isHere ? () => onSelect(value) : undefined}
			className={isTooLarge && !model.isDownloaded ? "bg-transparent text-muted" : undefined}
			before={
				<>
					<State model={model} isLocal={isLocal} isSelected={isSelected} />
					{icon ? (
						<Logo src={icon} isMonochrome={model.invertInDark} className="size-4" />
					) : (
						<Icon of={Box} />
					)}
				</>
			}
			end={
				specUrl && (
					<LinkButton className="inline-flex items-center gap-1" onClick={createExternalLinkHandler(specUrl)}>
						{t("models.learnMore")}
						<Icon of={ExternalLink} size="sm" />
					</LinkButton>
				)
			}
			footer={
				<>
					{isSelected && isHere && isInForce && <Badge tone="success">{t("common.active")}</Badge>}
					{model.recommended && !isSelected && !isTooLarge && (
						<Badge tone="primary">{t("common.recommended")}</Badge>
					)}
					{fitLabel && (
						<span className="truncate" title={fitLabel}>
							<Badge tone={fit === "tight" ? "warning" : "danger"}>{fitLabel}</Badge>
						</span>
					)}
					{isLocal && <ModelAction model={model} {...actions} />}
				</>
			}
		>
			{description && !sizeLabel && <p className="text-sm text-muted">{description}</p>}
			<ModelFacts model={model} role={role} />
			{detail && (
				<p className="border-t border-dashed border-border-strong pt-1.5 text-sm text-muted">{detail}</p>
			)}
			{error && (
				<p role="alert" className="text-sm text-destructive wrap-anywhere">
					{error}
				</p>
			)}
		</Card>
	);
}

function State({
	model,
	isLocal,
	isSelected,
}: {
	model: ModelCardOption;
	isLocal: boolean;
	isSelected: boolean;
}) {
	// A running download comes before the selection, so a selected model that is being fetched
	// shows the spinner and not the dot.
	if (model.isDownloading) return <Spinner className="size-2.5! text-primary" />;
	if (isSelected) return <Dot tone="primary" />;
	return <Dot tone={isLocal && model.isDownloaded ? "success" : "plain"} />;
}

function ModelFacts({ model, role }: { model: ModelCardOption; role: ModelRole }) {
	const { t } = useTranslation();
	const { value, label, sizeLabel, fit = "unknown" } = model;
	// A grade of 0 means that there is none to show. The grade is also left out when the model has
	// no size label.
	const grade = qualityTierForModel(role, value, label);
	// Each entry is either a fact or the falsy value that stopped its condition: false, "" or
	// undefined. The filter removes exactly these. A model with a size but no grade and no
	// verdict, for example, keeps one fact, and with none left nothing is drawn.
	const facts = [
		grade > 0 &&
			sizeLabel && {
				label: t("models.quality.label"),
				value: (
					<>
						<Grade value={grade} of={4} /> {t(qualityLabelKey(grade))}
					</>
				),
			},
		fit !== "unknown" && {
			label: t("models.load.label"),
			value: (
				<>
					<Grade kind="dots" value={FIT_METER[fit].pips} of={3} className={LOAD_TONES[fit]} />
					{t(FIT_METER[fit].labelKey)}
				</>
			),
		},
		sizeLabel && {
			label: t("models.size.label"),
			value: (
				<>
					<Icon of={HardDrive} size="sm" /> {localizeSize(sizeLabel)}
				</>
			),
		},
	].filter((fact) => fact !== false && fact !== "" && fact !== undefined);
	return facts.length > 0 && <Facts facts={facts} />;
}

/** The catalogue writes "1.5GB" and "6.6 MB". */
const localizeSize = (size: string): string =>
	size.replace(/([\d.]+) ?(?=[GM]B)/, (_, amount) => `${Number(amount).toLocaleString(i18n.language)} `);

/** One button in all its states, so that the focus stays where it was pressed. */
function ModelAction({
	model,
	onDownload,
	onDelete,
	onCancelDownload,
	isCancelling,
}: ModelActions & { model: ModelCardOption }) {
	const { t } = useTranslation();
	const { value, label, isDownloaded, isDownloading } = model;
	// The key changes whenever the button changes its meaning, for example from "false false" to
	// "false true" when a download starts. This is what keeps the second click of a double click
	// from cancelling it. The props it returns are spread last, so they win over those of the same
	// name.
	const firstMoment = useFirstMoment({ of: `${isDownloaded} ${isDownloading}` });
	// Has to stay below the hooks, which React needs to run in the same order on every render.
	if (isDownloaded && !onDelete) return null;
	// Downloading is asked first, so a model that is on disk and being fetched again offers
	// "cancel" rather than "delete".
	const [text, press] = isDownloading
		? [t("common.cancel"), onCancelDownload]
		: isDownloaded
			? [t("common.delete"), onDelete]
			: [t("common.download"), onDownload];
	// As an icon the button has no visible text; the aria-label still names the action and the
	// model.
	const isIcon = isDownloaded && !isDownloading;
	return (
		<Button
			size="sm"
			look={isIcon ? "quiet" : "plain"}
			icon={isIcon ? Trash2 : undefined}
			isBusy={isDownloading && isCancelling}
			aria-label={`${text} ${label}`}
			title={isIcon ? t("settingsPage.modelCardList.deleteConfirm") : undefined}
			className={classes("ms-auto", isIcon && "btn-icon")}
			onClick={() => press?.(value)}
			onKeyDown={(event) => event.repeat && event.preventDefault()} // a long press on "Download" doesn't cancel it, too
			{...firstMoment}
		>
			{!isIcon && text}
		</Button>
	);
}
