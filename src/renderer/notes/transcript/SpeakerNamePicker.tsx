/*
 * Lets the user pick a speaker's name in a popover, from two lists of people or by typing one. The
 * typed text filters both lists and decides whether an entry for a new name is offered as well. A
 * click on an entry and Enter in the field end in the same choose callback, which closes the
 * popover and then hands the bare name to the caller. The text is state of the popover's content,
 * while the ref to the field is made outside it, because the popover needs it to place the first
 * focus.
 */
import { Plus, User } from "lucide-react";
import { type KeyboardEvent, type ReactElement, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { Input } from "#renderer/ui/Field.tsx";
import { MenuEntry } from "#renderer/ui/MenuEntry.tsx";
import { Popover, type PopoverProps } from "#renderer/ui/Popover.tsx";
import { type FoundName, findNames, knownName, newName, type Person } from "#utils/transcript/findNames.ts";

export interface People {
	attendees: readonly Person[];
	/** Who has a name in this note. */
	speakers: readonly Person[];
}
interface SpeakerNamePickerProps extends Pick<PopoverProps, "side" | "isOpen" | "onOpenChange"> {
	people: People;
	onSelectName: (name: string) => void;
	/** The button that opens it. */
	trigger: ReactElement;
}
/** Says who has spoken: somebody known, or a name that is typed. */
export function SpeakerNamePicker({ people, onSelectName, ...popover }: SpeakerNamePickerProps) {
	const { t } = useTranslation();
	const field = useRef<HTMLInputElement>(null);
	return (
		<Popover
			{...popover}
			label={t("notes.speaker.nameOrEmailPlaceholder")}
			className="w-62"
			findFirstFocus={() => field.current}
		>
			{(close) => (
				<Names
					field={field}
					people={people}
					choose={(name) => {
						close();
						onSelectName(name);
					}}
				/>
			)}
		</Popover>
	);
}

interface NamesProps {
	field: React.RefObject<HTMLInputElement | null>;
	people: People;
	choose: (name: string) => void;
}
function Names({ field, people, choose }: NamesProps) {
	const { t } = useTranslation();
	const [text, setText] = useState("");
	// A list without a match is dropped together with its title, so an empty array here means that
	// nobody in either list fits the text.
	const groups = [
		{ title: t("notes.speaker.meetingAttendees"), names: findNames(text, people.attendees) },
		{ title: t("notes.speaker.knownSpeakers"), names: findNames(text, people.speakers) },
	].filter(({ names }) => names.length > 0);
	const everybody = [...people.attendees, ...people.speakers];
	const created = newName(text, everybody);
	// The icon also decides the wording: Plus adds the "create" prefix and the bold name. Because
	// of this second parameter the lists call it through an arrow function; a bare map(entry)
	// would pass the index as the icon.
	const entry = ({ name, shown, detail }: FoundName, icon = User) => (
		<MenuEntry key={`${shown} ${detail}`} icon={icon} onSelect={() => choose(name)}>
			{icon === Plus && `${t("notes.speaker.createNewPrefix")} `}
			{icon === Plus ? <b>{shown}</b> : shown}
			{detail && <span className="ms-1.5 text-sm text-faint">{detail}</span>}
		</MenuEntry>
	);
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: the arrows are a way between its entries
		<div onKeyDown={goByArrow}>
			<form
				className="px-1 pt-1 pb-1.5"
				onSubmit={(event) => {
					event.preventDefault();
					// Enter prefers the new name, then somebody known by exactly what knownName
					// accepts. With neither, nothing is chosen and the popover stays open.
					const chosen = created ?? knownName(text, everybody);
					if (chosen) choose(chosen.name);
				}}
			>
				<Input
					ref={field}
					size="sm"
					placeholder={t("notes.speaker.nameOrEmailPlaceholder")}
					aria-label={t("notes.speaker.nameOrEmailPlaceholder")}
					value={text}
					onChange={(event) => setText(event.target.value)}
				/>
			</form>
			{groups.map(({ title, names }) => (
				<section key={title} aria-label={title}>
					<div className="menu-label">{title}</div>
					{names.map((name) => entry(name))}
				</section>
			))}
			{created && groups.length > 0 && <hr />}
			{created && entry(created, Plus)}
			{!created && groups.length === 0 && (
				<p className="px-2 py-1 text-sm text-faint">{t("notes.speaker.nameOrEmailPlaceholder")}</p>
			)}
		</div>
	);
}

function goByArrow(event: KeyboardEvent<HTMLElement>) {
	const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
	// Other keys give an undefined step and keep their usual effect. During composition the arrows
	// belong to the input method's own list of candidates.
	if (!step || event.nativeEvent.isComposing) return;
	event.preventDefault();
	// Read at each key press, as the entries change with the text. The field is stop 0, so
	// ArrowDown goes to entry 1, while ArrowUp asks for stop -1, finds undefined and leaves the
	// focus where it is. There is no wrapping at either end.
	const stops = [...event.currentTarget.querySelectorAll<HTMLElement>("input, button")];
	stops[stops.indexOf(event.target as HTMLElement) + step]?.focus();
}
