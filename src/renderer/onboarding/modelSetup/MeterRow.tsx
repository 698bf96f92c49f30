import { Grade } from "#renderer/ui/Card.tsx";

/** "primary" praises; the others grow more urgent. */
export type MeterTone = "primary" | "muted" | "success" | "warning" | "destructive";
const colours: Record<MeterTone, string> = {
	primary: "text-primary",
	muted: "text-faint",
	success: "text-success",
	warning: "text-warning",
	destructive: "text-destructive",
};

interface MeterRowProps {
	label: string;
	filled: number;
	total: number;
	tone: MeterTone;
	/** Says the same in words. */
	value: string;
}
/** A grade within a list of `facts`. */
export function MeterRow({ label, filled, total, tone, value }: MeterRowProps) {
	return (
		<div>
			<dt>{label}</dt>
			<dd>
				<Grade kind="dots" value={filled} of={total} className={colours[tone]} />
				{value}
			</dd>
		</div>
	);
}
