import { useEffect, useRef, useState } from "react";
import { Input } from "#renderer/ui/Field.tsx";

interface NumberFieldProps {
	label: string;
	value: number;
	/** Gets what was typed; the limits are the caller's to keep. */
	onChange: (value: number) => void;
	min: number;
	max: number;
	step?: number;
}
/** What is typed counts on Enter and on leaving the field: on its way to 45, a 4 would become the lower limit. */
export function NumberField({ label, value, onChange, ...limits }: NumberFieldProps) {
	const [typed, setTyped] = useState<string | null>(null);
	const field = useRef<HTMLInputElement>(null);
	// The browser's own "change", which React replaces by its own: at Enter, at the end, and at each step of the arrows.
	useEffect(() => {
		const input = field.current;
		const take = () => {
			if (input && !Number.isNaN(input.valueAsNumber)) onChange(input.valueAsNumber);
			setTyped(null);
		};
		input?.addEventListener("change", take);
		return () => input?.removeEventListener("change", take);
	}, [onChange]);
	return (
		<Input
			ref={field}
			type="number"
			className="w-24"
			aria-label={label}
			{...limits}
			value={typed ?? value}
			onChange={(event) => setTyped(event.target.value)}
		/>
	);
}
