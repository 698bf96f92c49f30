import "./menu.css";
import "./select.css";
import { Check, ChevronDown } from "lucide-react";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useTranslation } from "react-i18next";
import { classes } from "./classes.ts";
import { SearchField } from "./Field.tsx";
import { Icon } from "./Icon.tsx";

export interface SelectOption {
	value: string;
	label: string;
	/** An emoji before the label. */
	flag?: string;
}
export interface SelectProps {
	value: string;
	onChange: (value: string) => void;
	options: readonly SelectOption[];
	/** Names the control where no visible label does. */
	label?: string;
	/** Stands before a value that is not among the options. */
	unknownFlag?: string;
	className?: string;
}
const SEARCH_THRESHOLD = 12;
const GAP = 4;

interface Place {
	container: Element;
	top: number;
	left: number;
	width: number;
}

/** A button that opens a list as wide as itself. Long lists can be searched. */
export function Select({ value, onChange, options, label, unknownFlag, className }: SelectProps) {
	const { t } = useTranslation();
	const id = useId();
	const outer = useRef<HTMLDivElement>(null);
	const list = useRef<HTMLDivElement>(null);
	const search = useRef<HTMLInputElement>(null);
	const [place, setPlace] = useState<Place | null>(null);
	const [query, setQuery] = useState("");
	const [highlight, setHighlight] = useState(0);

	const hasSearch = options.length > SEARCH_THRESHOLD;
	const wanted = query.toLowerCase();
	const rows = hasSearch
		? options.filter((option) => `${option.label}\n${option.value}`.toLowerCase().includes(wanted))
		: options;
	const chosen = options.find((option) => option.value === value);

	const open = () => {
		const trigger = outer.current;
		if (!trigger) return;
		const { bottom, left, width } = trigger.getBoundingClientRect();
		// Inside a modal dialog only the dialog's own content takes the pointer and the focus.
		const container = trigger.closest('[role="dialog"]') ?? document.body;
		setPlace({ container, top: bottom + GAP, left, width });
		requestAnimationFrame(() => search.current?.focus());
	};
	const find = (text: string) => {
		setQuery(text);
		setHighlight(0);
	};
	const close = () => {
		setPlace(null);
		find("");
	};
	const choose = (option: SelectOption | undefined) => {
		if (!option) return;
		onChange(option.value);
		close();
		outer.current?.querySelector("button")?.focus();
	};

	useEffect(() => {
		const press = ({ target }: MouseEvent) => {
			if (outer.current?.contains(target as Node) || list.current?.contains(target as Node)) return;
			setPlace(null);
			setQuery("");
		};
		document.addEventListener("mousedown", press);
		return () => document.removeEventListener("mousedown", press);
	}, []);

	useEffect(() => {
		if (place)
			list.current?.querySelectorAll('[role="option"]')[highlight]?.scrollIntoView?.({ block: "nearest" });
	}, [place, highlight]);

	const onKeyDown = (event: KeyboardEvent) => {
		const actions: Record<string, () => void> = place
			? {
					ArrowDown: () => setHighlight(highlight + 1 < rows.length ? highlight + 1 : 0),
					ArrowUp: () => setHighlight(highlight > 0 ? highlight - 1 : Math.max(0, rows.length - 1)),
					Enter: () => choose(rows[highlight]),
					Escape: close,
				}
			: { Enter: open, " ": open, ArrowDown: open };
		const act = actions[event.key];
		if (!act) return;
		event.preventDefault();
		event.stopPropagation(); // Escape closes the list, not the dialog around it
		act();
	};

	const combobox = {
		role: "combobox",
		"aria-expanded": place !== null,
		"aria-controls": place ? id : undefined,
		// The focus stays where people type; this is how a screen reader hears of the highlighted row.
		"aria-activedescendant": place && rows[highlight] ? `${id}-${highlight}` : undefined,
	} as const;
	return (
		<div ref={outer} className={classes("relative min-w-0", className)}>
			<button
				type="button"
				{...combobox}
				className="input select w-full"
				aria-haspopup="listbox"
				aria-label={label}
				onClick={() => (place ? setPlace(null) : open())}
				onKeyDown={onKeyDown}
			>
				{(chosen?.flag ?? (chosen ? null : unknownFlag)) && (
					<span aria-hidden="true">{chosen ? chosen.flag : unknownFlag}</span>
				)}
				<span className="truncate">{chosen?.label ?? value}</span>
				<Icon of={ChevronDown} size="sm" />
			</button>
			{place &&
				createPortal(
					<div
						ref={list}
						className="menu layer fixed flex max-w-none min-w-0 flex-col"
						style={{
							top: place.top,
							left: place.left,
							width: place.width,
							maxHeight: `max(8rem, min(19rem, calc(100vh - ${place.top + 8}px)))`,
						}}
					>
						{hasSearch && (
							<SearchField
								{...combobox}
								ref={search}
								value={query}
								onChange={find}
								onKeyDown={onKeyDown}
								placeholder={t("languageSelector.searchPlaceholder")}
								className="mb-1 shrink-0"
							/>
						)}
						{rows.length === 0 ? (
							<p className="menu-label">{t("languageSelector.noLanguagesFound")}</p>
						) : (
							<div id={id} role="listbox" aria-label={label} className="scroll min-h-0">
								{rows.map((option, index) => (
									<button
										key={option.value}
										id={`${id}-${index}`}
										type="button"
										role="option"
										tabIndex={-1}
										aria-selected={option.value === value}
										className={classes("menu-item", index === highlight && "is-hover")}
										onClick={() => choose(option)}
									>
										{option.flag && <span aria-hidden="true">{option.flag}</span>}
										<span className="truncate">{option.label}</span>
										{option.value === value && (
											<span className="end">
												<Icon of={Check} size="sm" />
											</span>
										)}
									</button>
								))}
							</div>
						)}
					</div>,
					place.container,
				)}
		</div>
	);
}
