/*
 * Fills the window with a sign-in step under a bar that drags the window, and shows its own window
 * controls except on macOS. Once signing in is complete, the settings are restored in the
 * background, so nothing here waits for them. The restore function is looked up on the shared
 * accountSteps object at that moment, so a replacement put there at startup is the one that runs.
 */
import { AuthenticationStep } from "#renderer/account/AuthenticationStep.tsx";
import { logger } from "#renderer/app/logger.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { Tooltips } from "#renderer/ui/Tooltip.tsx";
import { ForcedUpdateGate } from "#renderer/updates/ForcedUpdateGate.tsx";
import { WindowControls } from "#renderer/windows/WindowControls.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { accountSteps } from "./startupSteps.ts";

/** Stands in the control panel's place until its owner has signed in again. */
export default function ReauthGate() {
	return (
		<Tooltips>
			<div className="grid h-screen grid-rows-[2.5rem_minmax(0,1fr)] bg-background">
				<header className="flex justify-end [-webkit-app-region:drag]">
					{getCachedPlatform() !== "darwin" && <WindowControls />}
				</header>
				<main className="scroll grid place-items-center p-6">
					<section className="w-full max-w-96 rounded-xl border border-border bg-surface px-8 py-9">
						<AuthenticationStep
							onAuthComplete={() =>
								inBackground(logger, "Restoring the settings", accountSteps.restoreSettings())
							}
						/>
					</section>
				</main>
			</div>
			<ForcedUpdateGate />
		</Tooltips>
	);
}
