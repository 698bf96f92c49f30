import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { noteSaveStatusStore } from "#renderer/editor/noteSaveStatusStore.ts";
import { saveWords } from "#renderer/editor/writtenTexts.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { IntegrationPushPayload } from "#types/integrations.ts";
import { settle } from "#utils/lib/settle.ts";
import { refreshIntegrations, useIntegrations } from "./useIntegrations.ts";
import { useFirstText } from "./useServiceText.ts";

export interface SendTarget {
	slug: string;
	/** The usual destination. */
	label: string;
}

/** Where notes and summaries can go without another question. */
export const useSendTargets = (): SendTarget[] =>
	useIntegrations()
		.items.filter(({ connected, targetId }) => connected && targetId)
		.map(({ slug, targetName, displayName }) => ({ slug, label: targetName ?? displayName }));

const SELECTION_ERRORS: Record<string, string> = {
	SELECTION_NOT_FOUND: "notes.selection.errors.notFound",
	SELECTION_TOO_LONG: "notes.selection.errors.tooLong",
};

/** Slack may have answered before the second half of a double click. */
const DOUBLE_CLICK_MS = 500;
/** What is being sent. A second click would post it twice. */
const onTheWay = new Set<string>();

/** Sends, and says how it went. Answers whether it worked. */
export function usePush() {
	const { t } = useTranslation();
	const { toast, dismiss } = useToast();
	const findText = useFirstText();
	const push = async ({ slug, label }: SendTarget, payload: IntegrationPushPayload): Promise<boolean> => {
		await saveWords(); // what is sent is what is stored
		if (noteSaveStatusStore.getState().failed) {
			toast({ title: t("notes.editor.saveFailed"), variant: "destructive" });
			return false;
		}
		const result = await settle(bridge.integrationsPush(slug, payload));
		if (result.success) {
			toast({ title: t("integrations.common.sent", { target: label }), variant: "success" });
			void refreshIntegrations(); // it is a recent destination now
			return true;
		}
		const own = payload.kind === "selection" ? SELECTION_ERRORS[result.code ?? ""] : undefined;
		const title = findText(
			own,
			result.code === "NOT_CONNECTED" ? "integrations.common.connectAgain" : undefined,
			"i18nKey" in result ? result.i18nKey : undefined,
			`integrations.${slug}.errors.generic`,
			"common.error",
		);
		const { partial = null } = "partial" in result ? result : {};
		const description = partial ? t("integrations.common.partlySent", { ...partial }) : undefined;
		toast({ title, description, variant: "destructive" });
		return false;
	};
	return async (target: SendTarget, payload: IntegrationPushPayload): Promise<boolean> => {
		const message = JSON.stringify([target.slug, payload]);
		if (onTheWay.has(message)) return false;
		onTheWay.add(message);
		// Slack may ask for a minute's patience.
		const notice = toast({ title: t("integrations.common.sending"), duration: 0 });
		try {
			return await push(target, payload);
		} finally {
			setTimeout(() => onTheWay.delete(message), DOUBLE_CLICK_MS);
			dismiss(notice);
		}
	};
}
