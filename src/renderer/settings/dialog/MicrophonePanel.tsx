/*
 * Renders the microphone settings: a switch for preferring the built-in microphone and, while that
 * is off, a list of input devices. The choice is read from and written to the shared settings,
 * while the devices come from the browser through a hook that holds them in local state. An empty
 * stored id means that nothing is chosen; the list shows it as "default" and turns it back into an
 * empty string when that option is picked.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { useSettings } from "#renderer/settings/SettingsProvider.tsx";
import { SettingGroup, SettingRow, ToggleRow } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";

/** What stands in the list for "none chosen": a device id is never a word. */
const SYSTEM_DEFAULT = "default";

export function MicrophonePanel() {
	const { t } = useTranslation();
	const { preferBuiltInMic, selectedMicDeviceId, setPreferBuiltInMic, setSelectedMicDeviceId } =
		useSettings();
	const devices = useMicrophones();
	return (
		<SettingGroup
			title={t("settingsPage.general.microphone.title")}
			description={t("settingsPage.general.microphone.description")}
		>
			<ToggleRow
				label={t("microphoneSettings.preferBuiltIn.label")}
				description={t("microphoneSettings.preferBuiltIn.description")}
				checked={preferBuiltInMic}
				onChange={setPreferBuiltInMic}
			/>
			{!preferBuiltInMic && (
				<SettingRow
					label={t("microphoneSettings.inputDevice")}
					description={t("microphoneSettings.helpText")}
				>
					<Select
						className="w-56"
						label={t("microphoneSettings.inputDevice")}
						value={selectedMicDeviceId || SYSTEM_DEFAULT}
						onChange={(id) => setSelectedMicDeviceId(id === SYSTEM_DEFAULT ? "" : id)}
						options={[
							{ value: SYSTEM_DEFAULT, label: t("microphoneSettings.systemDefault") },
							...devices.map(({ deviceId, label }) => ({
								value: deviceId,
								label: label || t("microphoneSettings.unknownDevice"),
							})),
						]}
					/>
				</SettingRow>
			)}
		</SettingGroup>
	);
}

function useMicrophones(): MediaDeviceInfo[] {
	const [devices, setDevices] = useState<MediaDeviceInfo[]>([]);
	useEffect(() => {
		const list = () =>
			inBackground(logger, "The list of microphones", async () => {
				const all = await navigator.mediaDevices.enumerateDevices();
				// The browser may list an entry of its own under the id "default". It is dropped
				// because the panel adds an option with that value, and two options must not share
				// one.
				setDevices(all.filter(({ kind, deviceId }) => kind === "audioinput" && deviceId !== SYSTEM_DEFAULT));
			});
		list();
		navigator.mediaDevices.addEventListener("devicechange", list);
		// Removal needs the very function that was added, so list is made once inside the effect.
		return () => navigator.mediaDevices.removeEventListener("devicechange", list);
	}, []);
	return devices;
}
