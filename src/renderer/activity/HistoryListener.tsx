import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { AlertDialog } from "#renderer/ui/Dialog.tsx";
import { transcriptionHistory } from "./historyStore.ts";

/** Keeps the history current while the control panel is open, and says when it can't be read. */
export function HistoryListener() {
	const { t } = useTranslation();
	const [hasFailed, setHasFailed] = useState(false);
	useEffect(() => {
		const stop = transcriptionHistory.listen();
		transcriptionHistory.load().catch(() => setHasFailed(true));
		return stop;
	}, []);
	return (
		<AlertDialog
			open={hasFailed}
			title={t("controlPanel.history.couldNotLoadTitle")}
			description={t("controlPanel.history.couldNotLoadDescription")}
			onClose={() => setHasFailed(false)}
		/>
	);
}
