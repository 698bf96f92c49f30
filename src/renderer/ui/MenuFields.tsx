import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef } from "react";
import { Input, SearchField, type SearchFieldProps } from "./Field.tsx";

// Fields between the entries of a `Menu` with `hasFields`. A menu reads letters as the beginning of an entry's name, so
// keys that belong to a field stay there.

/** Narrows the entries below it. Down leads into them. */
export function MenuSearch(props: SearchFieldProps) {
	const keepLetters = (event: KeyboardEvent) => {
		if (!["ArrowDown", "ArrowUp", "Tab", "Escape"].includes(event.key)) event.stopPropagation();
	};
	return (
		<div className="p-1" onKeyDown={keepLetters}>
			<SearchField {...props} />
		</div>
	);
}

interface MenuNameFieldProps {
	label: string;
	/** Selected at first, so that typing replaces it. */
	initial?: string;
	icon?: ReactNode;
	/** Called once: with the trimmed text after Enter, with null after Escape. */
	onDone: (name: string | null) => void;
	/** When something else gets the focus or the menu closes; without it nothing happens then. */
	onLeave?: (name: string) => void;
}
/** An entry that has turned into a field for a name. */
export function MenuNameField({ label, initial = "", icon, onDone, onLeave }: MenuNameFieldProps) {
	const isDone = useRef(false);
	const end = (act: () => void) => {
		if (isDone.current) return; // a field that vanishes loses the focus as well
		isDone.current = true;
		act();
	};
	const field = useRef<HTMLInputElement>(null);
	const leave = useEffectEvent((name: string) => onLeave && end(() => onLeave(name.trim())));
	useEffect(() => {
		const input = field.current;
		input?.select(); // once: who comes back from another program types on
		return () => {
			if (input && !input.isConnected) leave(input.value); // a field that vanishes tells of no blur
		};
	}, []);
	const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
		event.stopPropagation();
		if (event.nativeEvent.isComposing || !["Enter", "Escape"].includes(event.key)) return;
		const { currentTarget: field, key } = event;
		event.preventDefault();
		end(() => {
			const menu = field.closest<HTMLElement>('[role="menu"]');
			const entries = () => [...(menu?.querySelectorAll<HTMLElement>('[role^="menuitem"], input') ?? [])];
			const place = entries().indexOf(field);
			menu?.focus(); // whose keys go on working
			onDone(key === "Enter" ? field.value.trim() : null);
			queueMicrotask(() => entries()[place]?.focus()); // by then it is an entry again
		});
	};
	return (
		<div className="p-1">
			<Input
				ref={field}
				size="sm"
				before={icon}
				aria-label={label}
				placeholder={label}
				defaultValue={initial}
				// biome-ignore lint/a11y/noAutofocus: people have just asked for it
				autoFocus
				onKeyDown={onKeyDown}
				// Not for another program: the window comes back to it
				onBlur={({ target }) => target !== document.activeElement && leave(target.value)}
			/>
		</div>
	);
}
