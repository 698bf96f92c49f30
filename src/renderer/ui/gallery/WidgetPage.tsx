import { OverlayGallery } from "#renderer/dictation/overlay/OverlayGallery.tsx";
import { ChoicesPart } from "./ChoicesPart.tsx";
import { FieldsPart } from "./FieldsPart.tsx";
import { FloatingPart } from "./FloatingPart.tsx";
import { MarksPart } from "./MarksPart.tsx";

/** Every part in every state, for people who build screens. Open the page with the query "widgets=true". */
export default function WidgetPage() {
	return (
		<main className="grid min-h-screen grid-cols-2">
			<div className="grid content-start gap-7 bg-surface px-8 pt-7 pb-8">
				<FieldsPart />
				<ChoicesPart />
			</div>
			<div className="grid content-start gap-7 px-8 pt-7 pb-8">
				<MarksPart />
				<FloatingPart />
			</div>
			<OverlayGallery />
		</main>
	);
}
