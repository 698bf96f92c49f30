import "#renderer/windows/frame.css";
import "./chat.css";
import { Archive, ArchiveRestore, Ellipsis, Plus, Search, Trash2 } from "lucide-react";
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { useKeptFocus } from "#renderer/ui/List.tsx";
import { MenuItem, MenuLine, RowMenu } from "#renderer/ui/Menu.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import { useRelativeAge } from "#renderer/ui/relativeAge.ts";
import { Skeleton } from "#renderer/ui/Skeleton.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import { useNow } from "#renderer/ui/useNow.ts";
import { WindowedList } from "#renderer/ui/WindowedList.tsx";
import type { ConversationPreview } from "#types/chat.ts";
import {
	type ConversationListRow,
	groupConversationsByDate,
	previewOf,
	stepConversation,
} from "./conversationList.ts";
import { useConversations } from "./useConversations.ts";

const ROW_PX = 52;
const keyOf = (row: ConversationListRow) => (row.type === "header" ? row.group : row.data.id);

interface ConversationSidebarProps {
	activeConversationId: number | null;
	onSelectConversation: (id: number) => void;
	onNewChat: () => void;
	onOpenSearch: () => void;
	/** `archived` is what it shall be. */
	onArchive: (id: number, archived: boolean) => void;
	onDelete: (id: number) => void;
	/** Each new value reads the list again. */
	refreshKey: number;
}
/** The stored conversations, newest first. */
export function ConversationSidebar(props: ConversationSidebarProps) {
	const { activeConversationId: activeId, onSelectConversation, onNewChat, onOpenSearch, refreshKey } = props;
	const { t } = useTranslation();
	const { active, archived, isLoading } = useConversations(refreshKey);
	const [isArchiveWanted, setIsArchiveWanted] = useState(false);
	const isArchiveShown = isArchiveWanted && Boolean(archived?.length);
	const shown = isArchiveShown ? archived : active;
	const today = new Date(useNow(60_000)).toDateString(); // the chat may stay open overnight
	const rows = useMemo(() => groupConversationsByDate(shown ?? [], new Date(today)), [shown, today]);
	const ageOf = useRelativeAge();
	const [menu, setMenu] = useState<{ of: ConversationPreview; anchor: Element; isOpen: boolean } | null>(
		null,
	);
	const list = useRef<HTMLDivElement>(null);
	const keepFocus = useKeptFocus(list);

	const place = rows.findIndex((row) => row.type === "conversation" && row.data.id === activeId);
	const isLedByKeys = useRef(false);
	useEffect(() => {
		if (!isLedByKeys.current || place < 0) return;
		// A row further down is drawn first
		const frame = requestAnimationFrame(() => {
			isLedByKeys.current = false;
			list.current?.querySelector<HTMLElement>(".item-cover[aria-current]")?.focus();
		});
		return () => cancelAnimationFrame(frame);
	}, [place]);
	const openByArrow = (event: KeyboardEvent) => {
		const step = { ArrowDown: 1 as const, ArrowUp: -1 as const }[event.key];
		if (!step || !event.currentTarget.contains(event.target as Node)) return; // a menu is elsewhere
		const next = stepConversation(rows, activeId, step);
		if (next === null) return;
		event.preventDefault();
		event.stopPropagation();
		isLedByKeys.current = true;
		onSelectConversation(next);
	};
	const titleOf = ({ title }: ConversationPreview) => title || t("chat.untitled");

	return (
		<aside className="side" aria-label={t("sidebar.chat")} onKeyDownCapture={openByArrow}>
			<div className="side-tools">
				<div className="flex gap-2 *:first:grow">
					<Tooltip content={t("chat.newChat")} shortcut={formatHotkeyLabel("CommandOrControl+N")}>
						<Button size="sm" icon={Plus} className="grow" onClick={onNewChat}>
							{t("chat.newChat")}
						</Button>
					</Tooltip>
					{Boolean(archived?.length) && (
						<IconButton
							look="plain"
							icon={Archive}
							label={t("chat.archived")}
							aria-pressed={isArchiveShown}
							onClick={() => setIsArchiveWanted(!isArchiveShown)}
						/>
					)}
				</div>
				<button type="button" className="input input-sm search cursor-pointer" onClick={onOpenSearch}>
					<Icon of={Search} size="sm" />
					<span className="text-faint">{t("chat.searchChats")}</span>
				</button>
			</div>
			<div
				ref={list}
				className={classes("conversations", isLoading && "is-loading")}
				aria-busy={isLoading}
				{...keepFocus}
			>
				{isLoading && (
					<div className="waiting">
						<h2 className="group-label">{t("sidebar.chat")}</h2>
						<Skeleton rows={4} />
					</div>
				)}
				{shown?.length === 0 && (
					<EmptyState
						title={t("chat.noConversations")}
						action={<Button onClick={onNewChat}>{t("chat.newChat")}</Button>}
					/>
				)}
				{rows.length > 0 && (
					<WindowedList
						label={t(isArchiveShown ? "chat.archived" : "sidebar.chat")}
						items={rows}
						keyOf={keyOf}
						rowHeight={ROW_PX}
						current={place}
						firstStop={Math.max(1, place)} // below the first day
						className="list"
					>
						{(row, _index, isStop) =>
							row.type === "header" ? (
								<div className="group-label">{t(`chat.${row.group}`)}</div>
							) : (
								<ItemRow
									title={titleOf(row.data)}
									age={ageOf(row.data.updated_at)}
									preview={previewOf(row.data)}
									current={row.data.id === activeId}
									tabIndex={isStop ? 0 : -1}
									className={menu?.isOpen && menu.of.id === row.data.id ? "is-hover" : undefined}
									onOpen={() => onSelectConversation(row.data.id)}
									actions={
										<BareIconButton
											icon={Ellipsis}
											label={`${t("common.actions")}: ${titleOf(row.data)}`}
											aria-haspopup="menu"
											aria-expanded={menu?.isOpen === true && menu.of.id === row.data.id}
											tabIndex={isStop ? 0 : -1}
											onClick={({ currentTarget }) =>
												setMenu({ of: row.data, anchor: currentTarget, isOpen: true })
											}
										/>
									}
								/>
							)
						}
					</WindowedList>
				)}
			</div>
			<RowMenu
				label={t("common.actions")}
				align="end"
				isOpen={menu?.isOpen ?? false}
				anchor={menu?.anchor}
				onClose={() => setMenu(menu && { ...menu, isOpen: false })}
			>
				{menu && (
					<>
						<MenuItem
							icon={isArchiveShown ? ArchiveRestore : Archive}
							onSelect={() => props.onArchive(menu.of.id, !isArchiveShown)}
						>
							{t(isArchiveShown ? "chat.unarchive" : "chat.archive")}
						</MenuItem>
						<MenuLine />
						<MenuItem icon={Trash2} isDanger onSelect={() => props.onDelete(menu.of.id)}>
							{t("chat.delete")}
						</MenuItem>
					</>
				)}
			</RowMenu>
		</aside>
	);
}
