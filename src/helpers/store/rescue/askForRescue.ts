import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { ShellDialogs } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Rescued } from "./rescueStore.ts";

type Dialogs = Pick<ShellDialogs, "message" | "errorBox">;

/** Whether a new store shall take the place of the damaged one. Without it, a start ends. */
export async function askForRescue(
	dialogs: Dialogs,
	file: string,
	{ isStarting }: { isStarting: boolean },
): Promise<boolean> {
	const { t } = i18nMain;
	const refusal = t(isStarting ? "startup.damagedStore.quit" : "startup.damagedStore.later");
	const answer = await dialogs.message({
		type: "warning",
		message: t("startup.damagedStore.title"),
		detail: t("startup.damagedStore.message", { file }),
		buttons: [t("startup.damagedStore.takeOver"), refusal],
		cancelId: 1,
	});
	return answer === 0;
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
