import "./close.css";
import "./menu.css";
import { Autocomplete as Base } from "@base-ui/react/autocomplete";
import { type LucideIcon, Search, X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "./classes.ts";
import { FrameDialog } from "./Dialog.tsx";
import { Icon } from "./Icon.tsx";
import { takeKeptKeys } from "./keptKeys.ts";

export interface Command {
	id: string;
	title: string;
	/** The title only says that there is none. */
	isUnnamed?: boolean;
	icon?: LucideIcon;
	detail?: string;
	/** An age or a key. */
	end?: ReactNode;
	/** With what was typed after Enter, while the list was still being looked up. */
	onChoose: (typedOn: string) => void;
}
export interface CommandGroup {
	/** Several may have the same. */
	title: string;
	icon?: LucideIcon;
	items: Command[];
}
interface CommandListProps {
	isOpen: boolean;
	onClose: () => void;
	/** Names the dialog, and stands in the empty field unless that has its own words. */
	label: string;
	placeholder?: string;
	query: string;
	onQuery: (query: string) => void;
	/** What fits the query: the caller finds it. */
	groups: readonly CommandGroup[];
	/** The list still belongs to an earlier query; Enter hurries the caller, and waits for the right one. */
	isBehind?: boolean;
	/** The right one won't come: Enter takes what is shown. */
	hasFailed?: boolean;
	onHurry?: () => void;
	/** In place of the list, while something is looked up or nothing was found. An empty one keeps the place of a list that comes at once. */
	message?: ReactNode;
	footer?: ReactNode;
}
/** One field over everything: arrows choose, Enter acts, Escape leaves. The focus stays where people type. */
export function CommandList(props: CommandListProps) {
	const { isOpen, onClose, label, placeholder = label, query, onQuery, groups, message, footer } = props;
	const { isBehind = false, hasFailed = false, onHurry } = props;
	const { t } = useTranslation();
	const isAwaited = useRef(false);
	const typedOn = useRef("");
	const choose = (command: Command) => {
		onClose();
		command.onChoose(typedOn.current);
	};
	const chooseFirst = useEffectEvent(() => {
		isAwaited.current = false;
		const first = hasFailed ? undefined : groups[0]?.items[0]; // nobody has asked for those
		if (first) choose(first);
		else if (typedOn.current) onQuery(query + typedOn.current);
		typedOn.current = "";
	});
	useEffect(() => {
		if (isAwaited.current && !isBehind) chooseFirst();
	}, [isBehind]);
	const waitForList = () => {
		isAwaited.current = true;
		onHurry?.();
	};
	const press = (event: KeyboardEvent) => {
		if (event.key !== "Enter" || event.nativeEvent.isComposing || !isBehind) return;
		event.stopPropagation(); // the list would choose from what it shows
		event.preventDefault();
		waitForList();
	};
	const takeKeys = () => {
		const [typed = "", ...entered] = takeKeptKeys().split("\n");
		if (typed) onQuery(query + typed);
		if (!typed || entered.length === 0) return;
		typedOn.current = entered.join("\n");
		waitForList();
	};
	return (
		<FrameDialog
			isOpen={isOpen}
			onClose={onClose}
			title={label}
			className="mt-[12vh]! flex w-xl flex-col overflow-hidden rounded-xl bg-raised shadow-lg"
		>
			<Base.Root
				open
				inline
				items={groups}
				value={query}
				onValueChange={(text, { reason }) => {
					if (reason === "item-press") return;
					if (isAwaited.current && text.startsWith(query)) typedOn.current += text.slice(query.length);
					else {
						isAwaited.current = false; // who changes the words no longer wants what they would have found
						typedOn.current = "";
						onQuery(text);
					}
				}}
				itemToStringValue={(command: Command) => command.title}
				mode="none"
				autoHighlight="always"
				loopFocus={false}
				keepHighlight
			>
				<div
					className="flex shrink-0 items-center gap-3 border-b border-border px-4"
					onKeyDownCapture={press}
				>
					<Icon of={Search} />
					<Base.Input
						dir="auto"
						aria-label={label}
						placeholder={placeholder}
						onFocus={takeKeys}
						className="h-13 min-w-0 flex-1 text-lg outline-0"
					/>
					<Base.Clear className="chip-x" aria-label={t("settingsPage.modelCardList.clearSearch")}>
						<Icon of={X} size="sm" />
					</Base.Clear>
				</div>
				<Base.List aria-label={label} className="scroll max-h-[60vh] min-h-0 p-1.5 empty:hidden">
					{(group: CommandGroup, place: number) => (
						<Base.Group key={place} items={group.items}>
							<Base.GroupLabel className="menu-label flex items-center gap-2">
								{group.icon && <Icon of={group.icon} size="sm" />}
								{group.title}
							</Base.GroupLabel>
							<Base.Collection>
								{(command: Command) => (
									<Base.Item
										key={command.id}
										value={command}
										className="menu-item data-highlighted:bg-primary-soft! data-highlighted:[&>.icon]:text-primary!"
										onClick={() => choose(command)}
									>
										{command.icon && <Icon of={command.icon} />}
										<span className="min-w-0">
											<span
												dir="auto"
												className={classes("truncate block", command.isUnnamed && "text-muted italic")}
											>
												{command.title}
											</span>
											{command.detail && (
												<span dir="auto" className="truncate block text-sm text-muted">
													{command.detail}
												</span>
											)}
										</span>
										{command.end && <span className="end">{command.end}</span>}
									</Base.Item>
								)}
							</Base.Collection>
						</Base.Group>
					)}
				</Base.List>
				{groups.length === 0 && (
					<p className={classes("p-4 text-muted", message === "" && "h-[60vh]")} role="status">
						{message ?? t("commandSearch.noResults")}
					</p>
				)}
			</Base.Root>
			{footer && <footer className="border-t border-border px-4 py-2 text-sm text-muted">{footer}</footer>}
		</FrameDialog>
	);
}
