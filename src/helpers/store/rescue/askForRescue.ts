import { statSync } from "node:fs";
import { dirname } from "node:path";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { findFullDisk } from "#helpers/dictation/findFullDisk.ts";
import type { ShellDialogs } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { formatBytes } from "#utils/lib/formatBytes.ts";
import type { Rescued } from "./rescueStore.ts";

type Dialogs = Pick<ShellDialogs, "message" | "errorBox">;

/** Whether a new store shall take the place of the damaged one, and has room on the disk. Without it, a start ends. */
export async function askForRescue(
	dialogs: Dialogs,
	file: string,
	{ isStarting }: { isStarting: boolean },
): Promise<boolean> {
	const { t } = i18nMain;
	const refusal = t(isStarting ? "startup.damagedStore.quit" : "startup.damagedStore.later");
	for (;;) {
		const answer = await dialogs.message({
			type: "warning",
			message: t("startup.damagedStore.title"),
			detail: t("startup.damagedStore.message", { file }),
			buttons: [t("startup.damagedStore.takeOver"), refusal],
			cancelId: 1,
		});
		if (answer !== 0) return false;
		const { size } = statSync(file);
		const disk = findFullDisk(dirname(file), size);
		if (disk === null) return true;
		const lack = { disk, size: formatBytes(size, 0, i18nMain.language) };
		await dialogs.errorBox(t("startup.damagedStore.title"), t("startup.damagedStore.noRoom", lack));
	}
}

export async function tellRescued(dialogs: Dialogs, rescued: Rescued): Promise<void> {
	const detail = i18nMain.t("startup.damagedStore.doneDetail", { ...rescued });
	await dialogs.message({ message: i18nMain.t("startup.damagedStore.done"), detail });
}

/** Some of the store turned out to be damaged while the application works with it. Requests only wait for a moment. */
export async function mendRunningStore(dialogs: Dialogs, file: string, rescue: () => Rescued): Promise<void> {
	if (!(await askForRescue(dialogs, file, { isStarting: false }))) return;
	try {
		await tellRescued(dialogs, rescue());
	} catch (error) {
		await dialogs.errorBox(i18nMain.t("startup.damagedStore.title"), errorMessage(error));
		throw error;
	}
}
