/*
 * Offers a popover to choose a group for dictations and passes the choice to `onAssign`; it
 * assigns nothing itself. The groups come from the shared history store. No group, a listed group
 * and a new one all end in the same `assign`. A new group is first created through the bridge, and
 * the id in the answer is what gets assigned.
 */
import { CircleOff, Layers } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { transcriptionHistory } from "#renderer/activity/historyStore.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Input } from "#renderer/ui/Field.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import { MenuEntry } from "#renderer/ui/MenuEntry.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";

/** Null stands for no group. */
type Assign = (groupId: number | null) => void;

/** The groups that dictations may belong to, and a field for a new one. */
export function GroupAssignMenu({ onAssign }: { onAssign: Assign }) {
	const { t } = useTranslation();
	const groups = useStore(transcriptionHistory.store, (state) => state.groups);
	return (
		<Popover
			side="top"
			label={t("history.selection.assignToGroup")}
			trigger={
				<Button size="sm" icon={Layers}>
					{t("history.selection.assignToGroup")}
				</Button>
			}
		>
			{(close) => {
				const assign: Assign = (groupId) => {
					// Closes before reporting, so the popover does not stay open while the caller
					// works.
					close();
					onAssign(groupId);
				};
				return (
					<>
						<MenuEntry icon={CircleOff} onSelect={() => assign(null)}>
							{t("history.selection.noGroup")}
						</MenuEntry>
						{groups.map(({ id, title, status }) => (
							<MenuEntry
								key={id}
								icon={Layers}
								onSelect={() => assign(id)}
								end={status === "active" && <Badge tone="primary">{t("groups.list.statusActive")}</Badge>}
							>
								<span className={status === "active" ? "font-semibold text-primary" : undefined}>
									{title || t("groups.list.untitled")}
								</span>
							</MenuEntry>
						))}
						<hr />
						<NewGroup onCreated={assign} />
					</>
				);
			}}
		</Popover>
	);
}

/** A failure keeps what was typed. */
function NewGroup({ onCreated }: { onCreated: Assign }) {
	const { t } = useTranslation();
	const [name, setName] = useState("");
	const [isCreating, setIsCreating] = useState(false);
	const create = async () => {
		// Enter in the field gets here without passing the button, so blank names and a second
		// call during a running one are turned away here as well.
		if (!name.trim() || isCreating) return;
		setIsCreating(true);
		try {
			const { id } = await bridge.createTranscriptionGroup(name.trim());
			// Without an id in the answer nothing is assigned, and the popover stays open with the
			// name.
			if (id) onCreated(id);
		} catch (error) {
			logger.warn("A group could not be created", error);
		} finally {
			setIsCreating(false);
		}
	};
	return (
		<div className="cluster gap-1.5 p-1">
			<Input
				size="sm"
				className="grow"
				placeholder={t("history.selection.newGroupPlaceholder")}
				aria-label={t("history.selection.newGroupPlaceholder")}
				value={name}
				onChange={(event) => setName(event.target.value)}
				onKeyDown={({ key, nativeEvent }) => {
					// While an input method is composing, Enter accepts its suggestion and must
					// not create a group from an unfinished name.
					if (key === "Enter" && !nativeEvent.isComposing) void create();
				}}
			/>
			<Button size="sm" disabled={!name.trim()} isBusy={isCreating} onClick={() => void create()}>
				{t("history.selection.newGroupCreate")}
			</Button>
		</div>
	);
}
