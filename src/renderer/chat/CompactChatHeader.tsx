import { ChevronDown, Plus } from "lucide-react";
import { type ReactNode, useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Menu, MenuItem, MenuLine } from "#renderer/ui/Menu.tsx";
import type { ConversationPreview } from "#types/chat.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

const LISTED = 30;

interface CompactChatHeaderProps {
	activeConversationId: number | null;
	/** Each new value reads the conversations again. */
	refreshKey: number;
	onSelectConversation: (id: number) => void;
	onNewChat: () => void;
	tools: ReactNode;
	actions: ReactNode;
}
/** One line for the chat's own window, which is dragged by it. */
export function CompactChatHeader(props: CompactChatHeaderProps) {
	const {
		activeConversationId: activeId,
		refreshKey,
		onSelectConversation,
		onNewChat,
		tools,
		actions,
	} = props;
	const { t } = useTranslation();
	const [conversations, setConversations] = useState<ConversationPreview[]>([]);
	const load = useCallback(
		() =>
			inBackground(logger, "Reading the conversations", async () =>
				setConversations(await bridge.getAgentConversationsWithPreview(LISTED, 0, false)),
			),
		[],
	);
	// oxlint-disable-next-line react/exhaustive-deps -- both say that the list has changed
	useEffect(load, [refreshKey, activeId]);
	const nameOf = (conversation?: ConversationPreview) => conversation?.title.trim() || t("chat.untitled");
	const open = conversations.find(({ id }) => id === activeId);
	return (
		<header className="popout-bar [-webkit-app-region:drag]">
			<Menu
				label={t("chat.popout.conversations")}
				onOpenChange={(isOpen) => isOpen && load()}
				trigger={
					<button
						type="button"
						className="btn btn-sm btn-quiet name [-webkit-app-region:no-drag]"
						aria-label={t("chat.popout.conversations")}
					>
						<span className="truncate">{activeId === null ? t("chat.newChat") : nameOf(open)}</span>
						<Icon of={ChevronDown} size="sm" />
					</button>
				}
			>
				<MenuItem icon={Plus} onSelect={onNewChat}>
					{t("chat.newChat")}
				</MenuItem>
				{conversations.length > 0 && <MenuLine />}
				{conversations.map((conversation) => (
					<MenuItem
						key={conversation.id}
						isChecked={conversation.id === activeId}
						onSelect={() => onSelectConversation(conversation.id)}
					>
						{nameOf(conversation)}
					</MenuItem>
				))}
			</Menu>
			<span className="controls">
				<IconButton icon={Plus} label={t("chat.newChat")} onClick={onNewChat} />
			</span>
			<span className="grow" />
			<span className="controls">
				{tools}
				{actions}
			</span>
		</header>
	);
}
