import "./skeleton.css";
import { useTakesLong } from "./useTakesLong.ts";

/** Lines of pairs, in the width (%) that titles usually take. */
const widths = [80, 62, 74, 58, 70];

/** In the shape of the rows that come. */
export function Skeleton({ rows = 3 }: { rows?: number }) {
	if (!useTakesLong()) return null;
	return (
		<div className="grid gap-3" aria-hidden="true">
			{Array.from({ length: rows }, (_, row) => {
				const width = widths[row % widths.length]!;
				return (
					<div key={row} className="grid gap-1.5">
						<span className="skeleton" style={{ width: `${width}%` }} />
						<span className="skeleton h-2!" style={{ width: `${width - 30}%` }} />
					</div>
				);
			})}
		</div>
	);
}
