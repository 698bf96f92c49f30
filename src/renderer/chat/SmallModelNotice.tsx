import "./live/live.css";
import { Cpu, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { serverName } from "#utils/catalogue/ownServer.ts";
import { isOfferedTools, isSmallLocalModel } from "#utils/chat/agentModels.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { chooseModel } from "./chooseModel.ts";
import { useStoredValue } from "./live/useStoredValue.ts";

/** Says once for each model what a small one is worth. */
export function SmallModelNotice() {
	const { t } = useTranslation();
	const reader = useSettingsStore(useShallow(selectTextReader));
	const { model, address } = reader;
	const [dismissed, dismiss] = useStoredValue("chat.cloudSuggestionDismissed");
	if (dismissed === model || !isSmallLocalModel(reader)) return null;
	return (
		<Banner
			icon={Cpu}
			tone="quiet"
			className="advice"
			actions={
				<IconButton icon={X} label={t("chat.harness.smallModel.dismiss")} onClick={() => dismiss(model)} />
			}
		>
			<b>
				{t(`chat.harness.smallModel.${address ? "serverTitle" : "title"}`, {
					model: modelRegistry.getLocalModel(model)?.name ?? model,
				})}
			</b>
			<p>
				{joinSentences(
					address
						? t("chat.harness.smallModel.serverBody", { server: serverName(address) })
						: t("chat.harness.smallModel.body"),
					isOfferedTools(reader) ? "" : t("chat.harness.smallModel.readOnly"),
				)}
			</p>
			<Button size="sm" onClick={() => chooseModel("llm")}>
				{t("chat.harness.smallModel.action")}
			</Button>
		</Banner>
	);
}
