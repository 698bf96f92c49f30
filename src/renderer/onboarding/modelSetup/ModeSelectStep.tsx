/*
 * Asks how the models are to be set up, as one card for each mode. The choice is held by the
 * parent: a click reports the mode through `onSelect`, and the mark moves when `selected` comes
 * back changed.
 */
import { CircleCheck, SlidersHorizontal, Sparkles } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Card } from "#renderer/ui/Card.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { WizardMode } from "#utils/onboarding/modelSetup.ts";
import type { StepFooter } from "./stepFooter.ts";

/**
 * The ids are also part of the translation keys, so a new mode needs its title, description and
 * `forWhom` text. `as const` keeps them literal, which `onSelect` and the typed keys rely on.
 */
const MODES = [
	{ id: "basic", icon: Sparkles },
	{ id: "advanced", icon: SlidersHorizontal },
] as const;

interface ModeSelectStepProps extends StepFooter {
	selected: WizardMode;
	onSelect: (mode: WizardMode) => void;
}
export function ModeSelectStep({ selected, onSelect, ...footer }: ModeSelectStepProps) {
	const { t } = useTranslation();
	return (
		<WizardFrame
			title={t("modelWizard.mode.title")}
			description={t("modelWizard.mode.description")}
			{...footer}
		>
			{MODES.map(({ id, icon }) => (
				<Card
					key={id}
					title={t(`modelWizard.mode.${id}.title`)}
					before={<Icon of={icon} />}
					end={id === selected && <Icon of={CircleCheck} className="text-primary" />}
					isChosen={id === selected}
					onChoose={() => onSelect(id)}
				>
					<p>{t(`modelWizard.mode.${id}.description`)}</p>
					<p className="text-sm text-muted">{t(`modelWizard.mode.${id}.forWhom`)}</p>
				</Card>
			))}
		</WizardFrame>
	);
}
