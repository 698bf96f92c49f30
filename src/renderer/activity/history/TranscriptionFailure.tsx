/*
 * Shows why one recording in the history has no text, and offers a way out where there is one. The
 * item's code and message go to getModelErrorGuidance; its answer replaces the raw message with a
 * translated sentence and, together with a short list of codes, decides whether a button to the
 * settings appears. The raw message stays readable as the tooltip.
 */
import { CircleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { TranscriptionItem } from "#types/store.ts";
import { getModelErrorGuidance } from "#utils/reasoning/modelErrorGuidance.ts";

const MENDED_IN_SETUP = ["API_KEY_MISSING", "INVALID_KEY", "MODEL_NOT_AVAILABLE"];

interface TranscriptionFailureProps {
	item: Pick<TranscriptionItem, "error_code" | "error_message" | "has_audio">;
	onOpenSettings: ((section: string) => void) | undefined;
}
/** Why there are no words, and what helps. */
export function TranscriptionFailure({ item, onOpenSettings }: TranscriptionFailureProps) {
	const { error_code: code, error_message: message } = item;
	const { t } = useTranslation();
	const guidance = getModelErrorGuidance({ code, message });
	// A listed code is enough even without guidance. A missing code becomes an empty string, which
	// isn't on the list, so such an item depends on guidance alone.
	const canFixInSetup = guidance?.canFixInSetup || MENDED_IN_SETUP.includes(code ?? "");
	// Without a handler the button is still drawn, and a click does nothing.
	const openSetup = () => onOpenSettings?.("transcription");
	return (
		<div className="small grid gap-0.5">
			<b className="flex min-h-6 items-center gap-1.5 text-base font-semibold text-destructive">
				<Icon of={CircleAlert} size="sm" />
				{t("controlPanel.history.transcriptionFailed")}
			</b>
			{message && (
				<span className="truncate" title={message}>
					{guidance ? t(`modelErrors.${guidance.kind}`) : message}
				</span>
			)}
			{canFixInSetup &&
				(item.has_audio ? (
					<span>
						<LinkButton onClick={openSetup}>{t("controlPanel.history.failedCtaSettings")}</LinkButton>{" "}
						{t("controlPanel.history.failedCtaAndRetry")}
					</span>
				) : (
					<LinkButton className="justify-self-start" onClick={openSetup}>
						{t("controlPanel.history.failedCtaSettingsOnly")}
					</LinkButton>
				))}
			{code === "OFFLINE" && <span>{t("controlPanel.history.failedOffline")}</span>}
		</div>
	);
}
