/*
 * Draws one master switch for notices and, under it, a switch for each entry of KINDS, in the
 * order they are written there. The keys of KINDS are also the names of the settings, so a new
 * entry needs a setting of the same name. The master is worded as "disable all" and therefore
 * turned round both ways: a stored true is shown as off, and switching it on stores false.
 */
import type { ParseKeys } from "i18next";
import { useTranslation } from "react-i18next";
import { SettingControl } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { SettingGroup } from "#renderer/ui/Rows.tsx";
import { Toggle } from "#renderer/ui/Toggle.tsx";

/** Calendar reminders have no row: they come with a calendar. */
const KINDS = {
	notifyMeetingDetection: "settingsPage.general.notifications.meetingDetection",
	notifyBrewComplete: "settingsPage.general.notifications.brewComplete",
	notifyRecordingStarted: "settingsPage.general.notifications.recordingStarted",
	speakRecordingNotice: "settingsPage.general.notifications.speakRecordingNotice",
	notifyUpdates: "settingsPage.general.notifications.updates",
} as const satisfies Record<string, ParseKeys>;

/** Which notices may come. What is off by another switch keeps its value; what a room hears is off by its own alone. */
export function NotificationsSection() {
	const { t } = useTranslation();
	// With notificationsEnabled at false four of the five rows are locked but still show their
	// stored values; speakRecordingNotice stays open to change.
	const isSilent = !useSettingsStore((state) => state.notificationsEnabled);
	return (
		<SettingGroup
			id="settings-notifications"
			title={t("settingsPage.general.notifications.title")}
			description={t("settingsPage.general.notifications.description")}
		>
			<SettingControl name="notificationsEnabled" text="settingsPage.general.notifications.disableAll">
				{({ label, value, onChange }) => (
					<Toggle aria-label={label} checked={!value} onChange={(isOff) => onChange(!isOff)} />
				)}
			</SettingControl>
			{(Object.keys(KINDS) as (keyof typeof KINDS)[]).map((name) => (
				<SettingControl key={name} name={name} text={KINDS[name]}>
					{({ label, value, onChange }) => (
						<Toggle
							aria-label={label}
							checked={value}
							onChange={onChange}
							disabled={isSilent && name !== "speakRecordingNotice"}
						/>
					)}
				</SettingControl>
			))}
		</SettingGroup>
	);
}
