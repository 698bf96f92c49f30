/*
 * Offers tapping or holding as two segments of one control and passes the chosen mode straight to
 * the caller, keeping no state itself. "push" selects the hold segment; any other value shows as
 * tap.
 */
import { Hand, Pointer } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import type { ActivationMode } from "#types/settings.ts";

interface ActivationModeSelectorProps {
	value: ActivationMode;
	onChange: (mode: ActivationMode) => void;
	/**
	 * Passed to both segments, so the current mode stays visible while neither can be picked.
	 */
	disabled?: boolean;
	variant?: "default" | "compact";
}

/** Whether the dictation key is tapped, or held to talk. */
export function ActivationModeSelector(props: ActivationModeSelectorProps) {
	const { value, onChange, disabled, variant = "default" } = props;
	const { t } = useTranslation();
	return (
		<Segmented
			label={t("settingsPage.general.hotkey.activationMode")}
			size={variant === "compact" ? "sm" : "md"}
			value={value === "push" ? "push" : "tap"}
			onChange={onChange}
			segments={[
				{ value: "tap", label: t("common.tap"), icon: Pointer, isDisabled: disabled },
				{ value: "push", label: t("common.hold"), icon: Hand, isDisabled: disabled },
			]}
		/>
	);
}
