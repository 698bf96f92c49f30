/*
 * Shows who turns the user's speech into text and who reads the text, each with a note on privacy,
 * and offers the way to the dictionary. Both answers are worked out from the settings store, so
 * the rows follow a changed setting without a reload. The row for the reader says "not configured"
 * when no text agent is assigned.
 */
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { placeOf } from "#renderer/catalogue/placeOf.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { keepKeys } from "#renderer/ui/keptKeys.ts";
import { Badge } from "#renderer/ui/Marks.tsx";
import { SettingRow } from "#renderer/ui/Rows.tsx";
import { panel } from "#renderer/windows/panelStore.ts";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";
import { whoHears } from "#utils/speech/whoHears.ts";

interface RowProps {
	label: string;
	who: { provider: string; address: string };
}
function WhoRow({ label, who }: RowProps) {
	const { t } = useTranslation();
	// Two providers have a privacy text of their own; a name that isn't in this map falls through
	// to "ownProvider".
	const route = { local: "onDevice", orvasi: "talvenmarkCloud" } as const;
	const kind = route[who.provider as keyof typeof route] ?? "ownProvider";
	return (
		<SettingRow label={label} description={t(`modelWizard.routes.${kind}.privacy`)}>
			<Badge tone="outline">{placeOf(who, t)}</Badge>
		</SettingRow>
	);
}

/** Whoever hears the user and reads their text just now, and the learned words that both get along. */
export function WhoGetsWords() {
	const { t } = useTranslation();
	// The results are compared field by field, so a new object with the same content causes no new
	// render.
	const hearer = useSettingsStore(useShallow(whoHears));
	const reader = useSettingsStore(useShallow(selectTextReader));
	const hasReader = useSettingsStore(isTextAgentAssigned);
	const openDictionary = () => {
		// With the dictionary already in view no new field is on its way, so no keys are kept.
		if (panel.currentView() !== "dictionary") keepKeys(); // its field comes a moment later
		panel.show("dictionary");
	};
	return (
		<>
			<WhoRow label={t("studio.engine.stt")} who={hearer} />
			{hasReader ? (
				<WhoRow label={t("studio.engine.llm")} who={reader} />
			) : (
				<SettingRow label={t("studio.engine.llm")}>
					<Badge tone="outline">{t("studio.engine.notConfigured")}</Badge>
				</SettingRow>
			)}
			<SettingRow label={t("dictionary.title")} description={t("dictionary.whoGetsWords")}>
				<Button size="sm" onClick={openDictionary}>
					{t("settingsPage.developer.open")}
				</Button>
			</SettingRow>
		</>
	);
}
