/*
 * Lets the user pick where an engine does its work, one card for each route. The parent owns the
 * choice: a press on an enabled card goes to onSelect, and the mark comes back through selected.
 * The texts are looked up by route id and fact name, so a new route or fact needs its translations
 * too.
 */
import { CircleCheck, Cloud, KeyRound, Laptop } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { MachineRecommendation } from "#renderer/catalogue/useMachineRecommendation.ts";
import { Card } from "#renderer/ui/Card.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import { type EngineRole, MODEL_ROLES } from "#utils/catalogue/engineRole.ts";
import type { EngineRoute } from "#utils/catalogue/presets/engineRoutes.ts";
import type { StepFooter } from "./stepFooter.ts";

/**
 * A route that isn't enabled is still shown, with a "coming soon" badge and a dashed border, but
 * gets no press handler. The literal types from "as const" let the translation keys below be
 * checked by id.
 */
const ROUTE_CARDS = [
	{ id: "onDevice", icon: Laptop, isEnabled: true },
	{ id: "ownProvider", icon: KeyRound, isEnabled: true },
	{ id: "talvenmarkCloud", icon: Cloud, isEnabled: false },
] as const;
/**
 * The rows of a card appear in this order.
 */
const ROUTE_FACTS = ["privacy", "speed", "cost", "needs"] as const;

interface RouteSelectStepProps extends StepFooter {
	role: EngineRole;
	/**
	 * With null, no card carries the check mark.
	 */
	selected: EngineRoute | null;
	onSelect: (route: EngineRoute) => void;
	recommendation: MachineRecommendation;
}
/** Where the work of one engine is done. */
export function RouteSelectStep(props: RouteSelectStepProps) {
	const { role, selected, onSelect, recommendation, ...footer } = props;
	const { t } = useTranslation();
	return (
		<WizardFrame
			title={t(`modelWizard.routes.${MODEL_ROLES[role]}Title`)}
			description={t("modelWizard.routes.description")}
			{...footer}
		>
			{ROUTE_CARDS.map(({ id, icon, isEnabled }) => {
				// A disabled route gets neither the badge nor the reason, even if the
				// recommendation should name it.
				const isRecommended = isEnabled && id === recommendation.recommended;
				return (
					<Card
						key={id}
						title={t(`modelWizard.routes.${id}.title`)}
						before={<Icon of={icon} />}
						badge={
							isEnabled ? (
								isRecommended && <Badge tone="primary">{t("modelWizard.routes.recommended")}</Badge>
							) : (
								<Badge>{t("modelWizard.routes.comingSoon")}</Badge>
							)
						}
						end={id === selected && <Icon of={CircleCheck} className="text-primary" />}
						isChosen={id === selected}
						onChoose={isEnabled ? () => onSelect(id) : undefined}
						className={isEnabled ? undefined : "border-dashed bg-transparent"}
					>
						<dl className="grid grid-cols-[max-content_1fr] gap-x-3 gap-y-px text-sm">
							{ROUTE_FACTS.map((fact) => {
								// For a missing text i18next would return the key itself, which
								// would then stand on the card. The empty default is falsy, so a
								// route without, say, a "cost" text just has no such row.
								const value = t(`modelWizard.routes.${id}.${fact}`, { defaultValue: "" });
								return (
									value && (
										<div key={fact} className="contents">
											<dt className="text-faint">{t(`modelWizard.routes.facts.${fact}`)}</dt>
											<dd className="m-0 text-muted">{value}</dd>
										</div>
									)
								);
							})}
						</dl>
						{isRecommended && (
							<p className="text-sm text-primary">
								{t(`modelWizard.routes.recommendedBecause.${recommendation.reason}`)}
							</p>
						)}
					</Card>
				);
			})}
		</WizardFrame>
	);
}
