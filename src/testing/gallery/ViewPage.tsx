import "#renderer/windows/frame.css";
import { Suspense } from "react";
import { HistoryListener } from "#renderer/activity/HistoryListener.tsx";
import { VIEWS } from "#renderer/panel/views.ts";
import type { ControlPanelView } from "#renderer/windows/panelStore.ts";

/** A view as the control panel frames it, also one that isn't offered there: `npm run look view`. */
export default function ViewPage({ view }: { view: ControlPanelView }) {
	const { screen: Screen } = VIEWS[view];
	return (
		<div className="window">
			<span />
			<div className="stage">
				<nav />
				<Suspense>
					<Screen />
				</Suspense>
			</div>
			<HistoryListener />
		</div>
	);
}
