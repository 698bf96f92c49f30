import "./statusBar.css";
import { ActivityQueue } from "#renderer/panel/title/ActivityQueue.tsx";
import { DestinationMenu } from "./DestinationMenu.tsx";
import { EngineStatus } from "./EngineStatus.tsx";
import { SaveStatus } from "./SaveStatus.tsx";

/** Which models work, where dictation goes, and what runs in the background. */
export const StatusBar = () => (
	<footer className="statusbar min-w-0">
		<EngineStatus />
		<span className="sep" />
		<DestinationMenu />
		<ActivityQueue />
		<SaveStatus />
	</footer>
);
