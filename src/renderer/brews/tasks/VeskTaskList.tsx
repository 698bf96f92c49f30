/*
 * Lists the tasks and lets the user open one, start a new one, make one the default or delete it.
 * It holds no state: the tasks and the open draft come from the manager, and the row of the open
 * draft is marked as current. Deleting is left to the caller, which can ask first, while the
 * default is set directly through the task store.
 */
import { ListChecks, Plus, Star, Trash2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import { getVeskTaskIcon } from "#renderer/brews/getVeskTaskIcon.ts";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { List } from "#renderer/ui/List.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import type { ActionItem } from "#types/store.ts";
import type { VeskTaskManager } from "./useVeskTaskManager.ts";
import { getActionDisplayName, setDefaultActionId } from "./veskTaskStore.ts";

interface VeskTaskListProps {
	manager: VeskTaskManager;
	onDelete: (action: ActionItem) => void;
	/** With little room the second line says what else would stand beside the name. */
	isNarrow: boolean;
}
export function VeskTaskList({ manager, onDelete, isNarrow }: VeskTaskListProps) {
	const { t } = useTranslation();
	// `startNew` and `select` are called without any question here, so the caller has to pass
	// guarded ones if unsaved edits are to survive a click.
	const { actions, draft, startNew, select } = manager;
	// The empty state also waits for `draft` to be missing: a first task that is being written
	// isn't in `actions` yet, and the hint to add one would be out of place beside it.
	return (
		<div className="side">
			<header>
				<h2>{t("notes.veskTasks.manageTitle")}</h2>
				<IconButton icon={Plus} label={t("notes.veskTasks.addAction")} onClick={startNew} />
			</header>
			{actions.length === 0 && !draft && (
				<EmptyState
					icon={ListChecks}
					title={t("notes.veskTasks.noActions")}
					action={
						<Button size="sm" icon={Plus} onClick={startNew}>
							{t("notes.veskTasks.addAction")}
						</Button>
					}
				/>
			)}
			<List
				label={t("notes.veskTasks.manageTitle")}
				open={draft?.id}
				className="scroll grow -mx-1 px-1 py-px"
			>
				{actions.map((action) => {
					// Also goes into the labels of the row's buttons, so that a screen reader can
					// tell one row's star and bin from the next.
					const title = getActionDisplayName(action);
					// The flags are numbers, hence the comparison with 1. The default task gets
					// neither star nor bin, so here it can be deleted only once another one has
					// become the default.
					const isDefault = action.is_default === 1;
					// Undefined where the mark doesn't apply, so the narrow layout can filter it
					// out: a built-in default shows both marks joined by a dot, a built-in one
					// that isn't the default shows its single mark without a dot.
					const builtIn = action.is_builtin === 1 ? t("notes.veskTasks.builtIn") : undefined;
					const defaultMark = isDefault ? t("notes.veskTasks.default") : undefined;
					return (
						<ItemRow
							key={action.id}
							icon={getVeskTaskIcon(action.icon)}
							title={title}
							current={action.id === draft?.id}
							onOpen={() => select(action)}
							marks={!isNarrow && defaultMark && <Badge tone="primary">{defaultMark}</Badge>}
							age={isNarrow ? undefined : builtIn}
							preview={isNarrow ? [defaultMark, builtIn].filter(Boolean).join(" · ") : undefined}
							actions={
								!isDefault && (
									<>
										<BareIconButton
											icon={Star}
											label={`${t("notes.veskTasks.setAsDefault")}: ${title}`}
											title={t("notes.veskTasks.setAsDefault")}
											onClick={() => void setDefaultActionId(action.id)}
										/>
										<BareIconButton
											icon={Trash2}
											label={`${t("notes.context.delete")}: ${title}`}
											title={t("notes.context.delete")}
											onClick={() => onDelete(action)}
										/>
									</>
								)
							}
						/>
					);
				})}
			</List>
		</div>
	);
}
