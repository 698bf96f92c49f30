import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { Shell } from "#types/shell.ts";
import type { ManualUpdatePlan } from "#types/updates.ts";
import { configurationValue } from "#utils/app/releaseChannel.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import {
	buildManualUpdateInstruction,
	type ManualInstruction,
	updatesByHand,
} from "#utils/windows/manualUpdate.ts";
import type { UpdateManager } from "./updateManager.ts";

export interface ManualInstallNeeds {
	app: Pick<Shell["app"], "platform">;
	dialogs: Pick<Shell["dialogs"], "message">;
	clipboard: Pick<Shell["clipboard"], "writeText">;
	windowManager: Pick<WindowManager, "createControlPanelWindow" | "sendToControlPanel">;
	updateManager: Pick<UpdateManager, "getUpdateInfo">;
}

/** What every surface shows that offers an update. */
export async function manualUpdatePlan(needs: ManualInstallNeeds): Promise<ManualUpdatePlan> {
	const info = await needs.updateManager.getUpdateInfo();
	const manualInstall = updatesByHand(needs.app.platform);
	const none = { kind: "none", command: null } as const;
	return {
		manualInstall,
		...(manualInstall ? await resolveManualUpdateInstruction(needs) : none),
		version: info?.version ?? null,
		releaseNotes: typeof info?.releaseNotes === "string" ? info.releaseNotes : null,
	};
}

async function resolveManualUpdateInstruction(needs: ManualInstallNeeds): Promise<ManualInstruction> {
	const info = await needs.updateManager.getUpdateInfo();
	return buildManualUpdateInstruction({
		platform: needs.app.platform,
		mirrorUrl: configurationValue(process.env, "R2_UPDATE_URL"),
		files: info?.files,
	});
}

/** In the control panel, or in a box of the system when there is none. */
export async function openManualUpdate(needs: ManualInstallNeeds, version: string): Promise<void> {
	const { windowManager } = needs;
	try {
		await windowManager.createControlPanelWindow();
		if (windowManager.sendToControlPanel("open-manual-update")) return;
	} catch (error) {
		const message = "Could not open Control Panel for the manual update dialog";
		debugLogger.warn(message, errorMessage(error), "updater");
	}
	await showManualUpdateDialog(needs, version);
}

async function showManualUpdateDialog(needs: ManualInstallNeeds, version: string): Promise<void> {
	const { kind, command } = await resolveManualUpdateInstruction(needs);
	const t = i18nMain.t;
	const later = t("updateNotification.manual.later");
	const box = {
		type: "info",
		title: t("updateNotification.manual.title"),
		message: t("updateNotification.manual.message", { version }),
	} as const;
	if (!command) {
		const detail = t("updateNotification.manual.detailNoCommand");
		await needs.dialogs.message({ ...box, detail, buttons: [later], defaultId: 0, cancelId: 0 });
		return;
	}
	const detail =
		kind === "download"
			? t("updateNotification.manual.detailLinux", { command })
			: t("updateNotification.manual.detail", { command });
	const buttons = [t("updateNotification.manual.copy"), later];
	const chosen = await needs.dialogs.message({ ...box, detail, buttons, defaultId: 0, cancelId: 1 });
	if (chosen === 0) await needs.clipboard.writeText(command);
}
