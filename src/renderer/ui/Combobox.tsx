/*
 * Builds two fields with a list of options on one library: one holds a single option or none, the
 * other several. Both hand their common props to `shared`, which sets up the library's root, and
 * draw the same frame, arrow and list around their own input. What is chosen belongs to the caller
 * and comes back through `onChange`. The options are either filtered by the library or, with
 * `onQuery`, looked up by the caller as the text changes.
 */
import "./chip.css";
import "./close.css";
import "./menu.css";
import "./select.css";
import { Combobox as Base } from "@base-ui/react/combobox";
import { ChevronDown, X } from "lucide-react";
import type { ComponentProps, KeyboardEvent, ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { placeBeside } from "./place.ts";
import { OptionLine, type SelectOption } from "./Select.tsx";

interface FieldProps {
	label: string;
	options: readonly SelectOption[];
	placeholder?: string;
	/** For options that are looked up elsewhere: gets what was typed and hands back new `options`. */
	onQuery?: (query: string) => void;
	/** Says so when nothing fits. */
	nothingFound?: string;
	className?: string;
}
/**
 * Compares by `value` and not by object, so that a chosen option is still found after a lookup has
 * handed in new objects for the same things.
 */
const isSame = (one: SelectOption, other: SelectOption) => one.value === other.value;
/**
 * With `onQuery` the caller has already decided what fits, so `filter: null` turns the library's
 * own filter off; it would drop options whose label lacks the typed text.
 */
const shared = ({ options, onQuery }: FieldProps) => ({
	items: options,
	isItemEqualToValue: isSame,
	autoHighlight: true,
	...(onQuery && { filter: null }),
	onInputValueChange: (text: string, { reason }: { reason: string }) => {
		// The text also changes when an option is picked and its label is put into the field.
		// Passing that on would start a lookup for what was just chosen.
		if (reason === "input-change" || reason === "input-clear") onQuery?.(text);
	},
});

/** In a closed field Escape would take away what was chosen, and the dialog around it wouldn't hear of it. */
const keepChosen = (event: KeyboardEvent & { preventBaseUIHandler(): void }) => {
	// Only the library's handling is skipped; the key itself still travels on to the dialog. While
	// the list is open the library keeps Escape, to close it.
	if (event.key === "Escape" && event.currentTarget.getAttribute("aria-expanded") !== "true")
		event.preventBaseUIHandler();
};

interface ComboboxProps extends FieldProps {
	value: SelectOption | null;
	onChange: (option: SelectOption | null) => void;
}
/** A field that is typed into, with what fits listed below. */
export function Combobox({ value, onChange, ...field }: ComboboxProps) {
	return (
		<Base.Root {...shared(field)} value={value} onValueChange={onChange}>
			<Frame className={field.className}>
				<Base.Input onKeyDown={keepChosen} aria-label={field.label} placeholder={field.placeholder} />
				<OpenButton label={field.label} />
			</Frame>
			<Options {...field} isChosen={(option) => value !== null && isSame(option, value)} />
		</Base.Root>
	);
}

interface MultiSelectProps extends FieldProps {
	values: readonly SelectOption[];
	onChange: (options: SelectOption[]) => void;
}
/** The same for several: what is chosen stands in the field and can be taken away there, also with Backspace. */
export function MultiSelect({ values, onChange, ...field }: MultiSelectProps) {
	const { t } = useTranslation();
	// The copy turns the readonly `values` into the mutable array type. The placeholder shows only
	// while nothing is chosen, as the chips take its place.
	return (
		<Base.Root {...shared(field)} multiple value={[...values]} onValueChange={onChange}>
			<Frame className={classes("h-auto! min-h-8 py-0.75!", field.className)}>
				<Base.Chips className="flex min-w-0 flex-1 flex-wrap items-center gap-1">
					{values.map((option) => (
						<Base.Chip key={option.value} className="chip cursor-default" aria-label={option.label}>
							<span className="truncate">{option.label}</span>
							<Base.ChipRemove className="chip-x" aria-label={t("common.removeItem", { name: option.label })}>
								<Icon of={X} size="sm" />
							</Base.ChipRemove>
						</Base.Chip>
					))}
					<Base.Input
						onKeyDown={keepChosen}
						aria-label={field.label}
						placeholder={values.length === 0 ? field.placeholder : undefined}
						className="min-w-16 flex-1 outline-0"
					/>
				</Base.Chips>
				<OpenButton label={field.label} />
			</Frame>
			<Options {...field} isChosen={(option) => values.some((one) => isSame(one, option))} />
		</Base.Root>
	);
}

/**
 * `className` comes after the spread, so a caller's classes are added to `input` and don't replace
 * it.
 */
const Frame = (props: ComponentProps<typeof Base.InputGroup> & { className?: string }) => (
	<Base.InputGroup {...props} className={classes("input", props.className)} />
);

function OpenButton({ label }: { label: string }) {
	return (
		<Base.Trigger
			aria-label={label}
			className="-me-1 grid size-5 cursor-pointer place-items-center text-muted"
		>
			<Icon of={ChevronDown} size="sm" />
		</Base.Trigger>
	);
}

/**
 * Takes a test for what is chosen, since one field compares with a single value and the other with
 * several. Options are keyed by `value`, which must therefore be unique within the list.
 */
function Options(props: FieldProps & { isChosen: (option: SelectOption) => boolean }): ReactNode {
	const { t } = useTranslation();
	return (
		<Base.Portal>
			<Base.Positioner {...placeBeside()}>
				<Base.Popup className="menu scroll layer select-list">
					<Base.Empty className="menu-label empty:hidden">
						{props.nothingFound ?? t("commandSearch.noResults")}
					</Base.Empty>
					<Base.List>
						{(option: SelectOption) => (
							<Base.Item key={option.value} value={option} className="menu-item">
								<OptionLine option={option} isChosen={props.isChosen(option)} />
							</Base.Item>
						)}
					</Base.List>
				</Base.Popup>
			</Base.Positioner>
		</Base.Portal>
	);
}
