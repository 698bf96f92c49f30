/*
 * Shows the small marks of the interface, such as badges, dots, key caps, chips and progress bars,
 * and then list rows and the loading, empty and error states. Nearly everything is fixed through
 * props, so that the variants can be compared side by side. The one piece of state belongs to a
 * chip that can be switched on and off.
 */
import { Coffee, Ellipsis, Folder, Layers } from "lucide-react";
import { useState } from "react";
import { Button } from "#renderer/ui/Button.tsx";
import { Chip, RemovableChip } from "#renderer/ui/Chip.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Badge, Count, Dot, KeyCaps, LevelBars, Progress, Spinner } from "#renderer/ui/Marks.tsx";
import { EmptyState, ErrorState } from "#renderer/ui/Places.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import { Skeleton } from "#renderer/ui/Skeleton.tsx";
import { Group, Line } from "./Group.tsx";

/**
 * Shared by the three tiles of the last group. With flex-1 and min-w-0 they take equal widths and
 * may shrink below the width of their content, so a long error text doesn't push its neighbours
 * aside.
 */
const box = "min-w-0 flex-1 rounded-lg bg-surface px-3 py-4 shadow-sm";
/**
 * Does nothing. It serves the rows as onOpen and the removable chip as onRemove, so pressing
 * either leaves the page as it was, and the chip stays in place.
 */
const open = () => {};

export function MarksPart() {
	// Drives only the Auto-summarize chip. The other pressed chips have isPressed fixed and don't
	// react to it.
	const [isOn, setIsOn] = useState(false);
	// The hover and focus rows get their state as the class names is-hover and is-focus, because a
	// still page has no pointer or keyboard to produce it. The current row and the drop target are
	// set through props instead. Of the two progress bars, one has a percent of 38 and the other
	// passes none, to show work whose extent isn't known.
	return (
		<>
			<Group title="Badges, dots, keys, chips">
				<Line>
					<Badge>3</Badge>
					<Badge tone="primary">Recommended</Badge>
					<Badge tone="success">Active</Badge>
					<Badge tone="warning">Tight fit</Badge>
					<Badge tone="danger">Failed</Badge>
					<Badge tone="recording">Recording</Badge>
					<Count of={2} />
					<Count of={10} />
				</Line>
				<Line>
					<Dot />
					<Dot tone="primary" />
					<Dot tone="success" />
					<Dot tone="warning" />
					<Dot tone="recording" />
					<KeyCaps keys={["Ctrl", "K"]} />
					<KeyCaps keys={["Ctrl", "Shift", "R"]} isJoined />
					<LevelBars />
					<Spinner />
					<Spinner size="lg" className="text-primary" />
				</Line>
				<Line>
					<Chip icon={Folder}>Home</Chip>
					<Chip icon={Coffee} hasDot isPressed={isOn} onClick={() => setIsOn(!isOn)}>
						Auto-summarize
					</Chip>
					<Chip icon={Layers} isInherited isPressed>
						Context <b className="text-xs">Default</b>
					</Chip>
					<Chip icon={Layers} isPressed>
						Context <b className="text-xs">On</b>
					</Chip>
					<RemovableChip icon={Folder} removeLabel="Remove" onRemove={open}>
						Garden plan
					</RemovableChip>
				</Line>
			</Group>
			<Group title="Progress">
				<div className="grid grid-cols-2 gap-2.5">
					<Progress percent={38} label="Download" />
					<Progress label="Preparing" />
				</div>
			</Group>
			<Group title="Rows on the desk">
				<div className="grid gap-0.5">
					<ItemRow title="Choir: autumn programme" age="1d" preview="Four pieces are settled" onOpen={open} />
					<ItemRow
						className="is-hover"
						title="Pointer over it"
						age="2d"
						preview="The menu button takes the place of the age"
						onOpen={open}
						actions={<IconButton label="Actions" icon={Ellipsis} />}
					/>
					<ItemRow title="Open" age="2m" preview="A piece of the sheet" current onOpen={open} />
					<ItemRow title="Focus" age="4d" preview="Reached with Tab" className="is-focus" onOpen={open} />
					<ItemRow
						title="A note is dragged onto it"
						age="6d"
						preview="It becomes the parent"
						isDropTarget
						onOpen={open}
					/>
				</div>
			</Group>
			<Group title="Loading, empty, broken">
				<div className="flex items-stretch gap-2.5">
					<div className={box}>
						<Skeleton />
					</div>
					<EmptyState
						className={box}
						icon={Coffee}
						title="No summaries yet"
						description="Run a VeskTask to create your first summary"
					/>
					<ErrorState
						className={box}
						title="Something went wrong"
						detail="TypeError: note is null"
						action={<Button size="sm">Reload</Button>}
					/>
				</div>
			</Group>
		</>
	);
}
