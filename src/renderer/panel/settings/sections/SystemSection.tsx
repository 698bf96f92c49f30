/*
 * Stacks the panels for updates, development, stored data and the application's details. The
 * version is asked for once here and handed to both panels that show it, so they can't differ.
 * Outside production the developer section is added; in production DataManagement carries the id
 * "settings-developer".
 */
import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useAppChannel } from "#renderer/app/useAppChannel.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { AboutSection } from "./system/AboutSection.tsx";
import { DataManagement } from "./system/DataManagement.tsx";
import { DeveloperSection } from "./system/DeveloperSection.tsx";
import { UpdatesPanel } from "./system/UpdatesPanel.tsx";

/** The application itself: its version, its logs, what it keeps on this computer. */
export function SystemSection() {
	const { isProduction } = useAppChannel();
	const appVersion = useAppVersion();
	return (
		<>
			<UpdatesPanel appVersion={appVersion} />
			{!isProduction && <DeveloperSection />}
			<DataManagement id={isProduction ? "settings-developer" : undefined} />
			<AboutSection appVersion={appVersion} />
		</>
	);
}

/** "" until it is known. */
function useAppVersion(): string {
	// The effect has no dependencies, so the bridge is asked once per mount; if that fails, the
	// version stays unknown.
	const [version, setVersion] = useState("");
	useEffect(
		() =>
			inBackground(logger, "Asking for the version", async () =>
				setVersion((await bridge.getAppVersion()).version),
			),
		[],
	);
	return version;
}
