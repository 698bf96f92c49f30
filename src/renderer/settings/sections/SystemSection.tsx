import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { AboutSection } from "./system/AboutSection.tsx";
import { DataManagement } from "./system/DataManagement.tsx";
import { DeveloperSection } from "./system/DeveloperSection.tsx";
import { UpdatesPanel } from "./system/UpdatesPanel.tsx";

/** The application itself: its version, its logs, what it keeps on this computer. */
export function SystemSection() {
	const isProduction = useIsProduction();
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

/** Until it is known nothing more is shown than a released version shows. */
function useIsProduction(): boolean {
	const [isProduction, setIsProduction] = useState(true);
	useEffect(
		() =>
			inBackground(logger, "Asking for the release channel", async () =>
				setIsProduction((await bridge.getAppChannel()) === "production"),
			),
		[],
	);
	return isProduction;
}

/** "" until it is known. */
function useAppVersion(): string {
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
