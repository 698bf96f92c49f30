import { useTranslation } from "react-i18next";
import { Button } from "#renderer/ui/Button.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import type { LiveCallMeta } from "#types/liveCall.ts";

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
	if (!call) return <EmptyState className="h-full" title={t("chat.newChatEmpty")} />;
	const isWaiting = call.sessionId !== null && call.mode === "interval" && !call.lastPassAt;
	return (
		<div className="prompts">
			<h2>{t("chat.live.panel.ask")}</h2>
			{PROMPTS.map((prompt) => {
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
