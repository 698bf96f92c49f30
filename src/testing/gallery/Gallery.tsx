/*
 * Lays out the widget gallery as a grid of two columns. The first two blocks fill the top row,
 * ScreensPart returns two more blocks for the next row, and OverlayPart spans both columns below
 * them.
 */
import { ChoicesPart } from "./ChoicesPart.tsx";
import { FieldsPart } from "./FieldsPart.tsx";
import { FloatingPart } from "./FloatingPart.tsx";
import { ListsPart } from "./ListsPart.tsx";
import { MarksPart } from "./MarksPart.tsx";
import { OverlayPart } from "./OverlayPart.tsx";
import { ScreensPart } from "./ScreensPart.tsx";

/** Every part in every state, for people who build screens: `npm run look widgets`. */
export function Gallery() {
	// ScreensPart has to return exactly two grid children, or the cells after it shift.
	return (
		<main className="grid min-h-screen grid-cols-2">
			<div className="grid min-w-0 content-start gap-7 bg-surface px-8 pt-7 pb-8">
				<FieldsPart />
				<ChoicesPart />
			</div>
			<div className="grid min-w-0 content-start gap-7 px-8 pt-7 pb-8">
				<MarksPart />
				<ListsPart />
				<FloatingPart />
			</div>
			<ScreensPart />
			<OverlayPart />
		</main>
	);
}
