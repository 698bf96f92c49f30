/*
 * Shows what an empty chat has to offer. Without a model that can read it is a button to choose
 * one, without an attached call a bare title, and otherwise ready questions about the call. The
 * checks run in this order, so a missing model is told first even when a call is attached.
 */
import { useTranslation } from "react-i18next";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import type { LiveCallMeta } from "#types/liveCall.ts";
import { canRead } from "#utils/reasoning/whoReads.ts";
import { chooseModel } from "./chooseModel.ts";

/**
 * Each entry ends a translation key under `chat.live.prompts`, so a new one needs its text there.
 */
const PROMPTS = ["decided", "asked", "summary", "followUp"] as const;

interface ChatEmptyStateProps {
	/** The call that is attached. */
	call: LiveCallMeta | null;
	isBusy: boolean;
	onAsk: (question: string) => void;
}
/** How to begin. */
export function ChatEmptyState({ call, isBusy, onAsk }: ChatEmptyStateProps) {
	const { t } = useTranslation();
	const hasModel = useSettingsStore((settings) => canRead(selectTextReader(settings)));
	if (!hasModel) {
		const choose = <Button onClick={() => chooseModel("llm")}>{t("chat.harness.smallModel.action")}</Button>;
		const texts = { title: t("chat.newChatEmpty"), description: t("modelErrors.noModel") };
		return <EmptyState className="h-full" {...texts} action={choose} />;
	}
	if (!call) return <EmptyState className="h-full" title={t("chat.newChatEmpty")} />;
	// The hint is for a call in interval mode that has a session but no pass behind it. It doesn't
	// disable the questions.
	const isWaiting = call.sessionId !== null && call.mode === "interval" && !call.lastPassAt;
	return (
		<div className="prompts">
			<h2>{t("chat.live.panel.ask")}</h2>
			{PROMPTS.map((prompt) => {
				// The translated text is both the label and the question that is sent.
				const question = t(`chat.live.prompts.${prompt}`);
				return (
					<Button key={prompt} disabled={isBusy} onClick={() => onAsk(question)}>
						{question}
					</Button>
				);
			})}
			{isWaiting && <p className="muted small">{t("chat.live.prompts.waiting")}</p>}
		</div>
	);
}
