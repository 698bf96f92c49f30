import "./slider.css";
import { Slider as Base } from "@base-ui/react/slider";
import { classes } from "./classes.ts";

interface SliderProps {
	label: string;
	value: number;
	onChange: (value: number) => void;
	/** Once the pointer has let go, or after a key: for what is dear to change. */
	onCommit?: (value: number) => void;
	min?: number;
	max: number;
	step?: number;
	/** The value as people say it: "1:20", "30 s". */
	say?: (value: number) => string;
	isDisabled?: boolean;
	className?: string;
}
export function Slider({ label, say, onCommit, isDisabled, className, onChange, ...range }: SliderProps) {
	return (
		<Base.Root
			{...range}
			disabled={isDisabled}
			onValueChange={onChange}
			onValueCommitted={onCommit}
			thumbAlignment="edge"
			className={classes("flex min-w-0 flex-1", className)}
		>
			<Base.Control className="slider">
				<Base.Track className="track">
					<Base.Indicator className="fill" />
					<Base.Thumb
						className="thumb"
						aria-label={label}
						getAriaValueText={say && ((_text, value) => say(value))}
					/>
				</Base.Track>
			</Base.Control>
		</Base.Root>
	);
}
