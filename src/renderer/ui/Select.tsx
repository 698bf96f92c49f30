/*
 * Lets people choose one of several options from a list that opens below a button. The number of
 * options decides between a plain select and a combobox with a search field. Both are controlled
 * by the same value and report a choice through the same callback, and both share the button's
 * content and the option lines, so they look alike. The plain list adds its own key handling to go
 * round at its ends.
 */
import "./menu.css";
import "./select.css";
import { Combobox } from "@base-ui/react/combobox";
import { Select as Base } from "@base-ui/react/select";
import { Check, ChevronDown, Search } from "lucide-react";
import type { KeyboardEvent } from "react";
import { useTranslation } from "react-i18next";
import { findsTyped } from "#utils/notes/typedWords.ts";
import { classes } from "./classes.ts";
import { Input } from "./Field.tsx";
import { Icon } from "./Icon.tsx";
import { placeBeside } from "./place.ts";
import { useRowLabel } from "./rowLabel.ts";

export interface SelectOption {
	value: string;
	label: string;
	/** An emoji before the label. */
	flag?: string;
	/** Finds it as well, without being shown. */
	otherName?: string;
}
export interface SelectProps {
	value: string;
	onChange: (value: string) => void;
	options: readonly SelectOption[];
	/** Names the control where no visible label does. */
	label?: string;
	/** Stands before a value that is not among the options. */
	unknownFlag?: string;
	isDisabled?: boolean;
	/** Shown while nothing is chosen. */
	placeholder?: string;
	/** Where a search finds nothing. */
	emptyText?: string;
	className?: string;
}
/**
 * The limit itself still counts as short: 12 options get the plain list, 13 the search.
 */
const SEARCH_THRESHOLD = 12;

/** A button that opens a list as wide as itself. Long lists can be searched. */
export function Select({ className, ...props }: SelectProps) {
	// Worked out at each render, so options that arrive later can turn one kind of list into the
	// other. That mounts a new control, and an open list closes.
	const hasSearch = props.options.length > SEARCH_THRESHOLD;
	return (
		<div className={classes("relative min-w-0", className)}>
			{hasSearch ? <SearchedList {...props} /> : <ShortList {...props} />}
		</div>
	);
}

type ListProps = Omit<SelectProps, "className">;
/**
 * Undefined when the value isn't offered. The searched list turns that into null, and the button
 * falls back to the bare value.
 */
const chosenOf = ({ options, value }: ListProps) => options.find((option) => option.value === value);

function ShortList(props: ListProps) {
	// Here the library holds the value as a string, while the searched list holds the whole
	// option. A null from the library is dropped, so callers only ever get a string.
	const { value, onChange, options, label, isDisabled } = props;
	const { id, ...note } = useRowLabel();
	return (
		<Base.Root
			id={id}
			value={value}
			onValueChange={(next) => next !== null && onChange(next)}
			items={options}
			disabled={isDisabled}
			modal={false}
		>
			<Base.Trigger className="input select w-full" aria-label={label} {...note}>
				<Chosen {...props} />
			</Base.Trigger>
			<Base.Portal>
				<Base.Positioner {...placeBeside()} alignItemWithTrigger={false}>
					<Base.Popup className="menu scroll layer select-list" aria-label={label} onKeyDown={walkRound}>
						{options.map((option) => (
							<Base.Item key={option.value} value={option.value} label={option.label} className="menu-item">
								<OptionLine option={option} isChosen={option.value === value} />
							</Base.Item>
						))}
					</Base.Popup>
				</Base.Positioner>
			</Base.Portal>
		</Base.Root>
	);
}

/** The library stops at both ends of a list; ours goes on at the other one. */
function walkRound(event: KeyboardEvent<HTMLElement> & { preventBaseUIHandler(): void }): void {
	// Read from the document at each key press, in the order shown.
	const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="option"]')];
	// Each pair is the row where the jump starts and the row where it lands. With rows A, B and C,
	// Down on C leads to A and Up on A leads to C. Other keys find no pair.
	const next = { ArrowDown: [rows.at(-1), rows[0]], ArrowUp: [rows[0], rows.at(-1)] }[event.key];
	// Between the ends the library moves the focus itself. An empty list stops here too, since the
	// focused element is never undefined.
	if (!next || document.activeElement !== next[0]) return;
	event.preventDefault();
	// Without this the library would handle the same key press as well.
	event.preventBaseUIHandler();
	next[1]?.focus();
}

function SearchedList(props: ListProps) {
	// The combobox works with option objects, so they are compared by their value: an options
	// array built anew still matches the chosen one. The search looks through label, value and
	// other name, joined by line breaks; a missing other name adds only an empty line.
	const { value, onChange, options, label, isDisabled, emptyText } = props;
	const { t } = useTranslation();
	const { id, ...note } = useRowLabel();
	return (
		<Combobox.Root
			id={id}
			value={chosenOf(props) ?? null}
			onValueChange={(next) => next && onChange(next.value)}
			items={options}
			disabled={isDisabled}
			isItemEqualToValue={(one, other) => one.value === other.value}
			filter={({ label: name, value: code, otherName }, query) =>
				findsTyped(query)([name, code, otherName].join("\n"))
			}
			autoHighlight
		>
			<Combobox.Trigger className="input select w-full" aria-label={label} {...note}>
				<Chosen {...props} />
			</Combobox.Trigger>
			<Combobox.Portal>
				<Combobox.Positioner {...placeBeside()}>
					<Combobox.Popup className="menu layer select-list flex flex-col" aria-label={label}>
						<Combobox.Input
							placeholder={t("languageSelector.searchPlaceholder")}
							aria-label={t("languageSelector.searchPlaceholder")}
							render={
								<Input size="sm" className="search mb-1 shrink-0" before={<Icon of={Search} size="sm" />} />
							}
						/>
						<Combobox.Empty className="menu-label empty:hidden">
							{emptyText ?? t("languageSelector.noLanguagesFound")}
						</Combobox.Empty>
						<Combobox.List className="scroll min-h-0">
							{(option: SelectOption) => (
								<Combobox.Item key={option.value} value={option} className="menu-item">
									<OptionLine option={option} isChosen={option.value === value} />
								</Combobox.Item>
							)}
						</Combobox.List>
					</Combobox.Popup>
				</Combobox.Positioner>
			</Combobox.Portal>
		</Combobox.Root>
	);
}

/** What the button shows; a value that isn't offered as it is. */
function Chosen(props: ListProps & { unknownFlag?: string }) {
	const chosen = chosenOf(props);
	// An offered option without a flag shows none; the unknown flag is just for values outside the
	// options. With "?" as that flag, an unlisted "tlh" reads "?tlh". Only when there is no value
	// at all does the placeholder appear, in a fainter colour.
	const flag = chosen ? chosen.flag : props.unknownFlag;
	return (
		<>
			{flag && <span aria-hidden="true">{flag}</span>}
			<span className={classes("truncate", !chosen && !props.value && "text-faint")}>
				{chosen?.label ?? (props.value || props.placeholder)}
			</span>
			<Icon of={ChevronDown} size="sm" />
		</>
	);
}

/** What stands in the line of an option. */
export function OptionLine({ option, isChosen }: { option: SelectOption; isChosen: boolean }) {
	// The flag is hidden from screen readers, so the label alone names the option.
	return (
		<>
			{option.flag && <span aria-hidden="true">{option.flag}</span>}
			<span className="truncate">{option.label}</span>
			{isChosen && (
				<span className="end">
					<Icon of={Check} size="sm" />
				</span>
			)}
		</>
	);
}
