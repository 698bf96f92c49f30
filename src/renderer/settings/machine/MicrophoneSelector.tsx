/*
 * Renders the microphone group on the settings store: a switch for the built-in microphone and,
 * unless it is on, a list of the audio inputs. Switch and list are bound to their settings by
 * name, and the row wrapper hands the list its label, value and setter. The devices are no
 * setting; a hook asks the browser for them and asks again when hardware changes. No choice is
 * stored as an empty string, which the list shows as its "default" option.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { SettingControl, SettingSwitch } from "#renderer/settings/rows/SettingRows.tsx";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { SettingGroup } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";

/** What stands in the list for "none chosen": a device id is never a word. */
const SYSTEM_DEFAULT = "default";

export function MicrophoneSelector() {
	const { t } = useTranslation();
	// Subscribes to this one value, which decides whether the device list is drawn.
	const prefersBuiltIn = useSettingsStore((state) => state.preferBuiltInMic);
	const devices = useMicrophones();
	return (
		<SettingGroup
			id="settings-microphone"
			title={t("settingsPage.general.microphone.title")}
			description={t("settingsPage.general.microphone.description")}
		>
			<SettingSwitch name="preferBuiltInMic" text="microphoneSettings.preferBuiltIn.label" />
			{!prefersBuiltIn && (
				<SettingControl
					name="selectedMicDeviceId"
					text="microphoneSettings.inputDevice"
					description="microphoneSettings.helpText"
				>
					{({ label, value, onChange }) => (
						<Select
							className="w-56"
							label={label}
							value={value || SYSTEM_DEFAULT}
							onChange={(id) => onChange(id === SYSTEM_DEFAULT ? "" : id)}
							options={[
								{ value: SYSTEM_DEFAULT, label: t("microphoneSettings.systemDefault") },
								...devices.map((device) => ({
									value: device.deviceId,
									label: device.label || t("microphoneSettings.unknownDevice"),
								})),
							]}
						/>
					)}
				</SettingControl>
			)}
		</SettingGroup>
	);
}

function useMicrophones(): MediaDeviceInfo[] {
	const [devices, setDevices] = useState<MediaDeviceInfo[]>([]);
	useEffect(() => {
		const list = () =>
			inBackground(logger, "The list of microphones", async () => {
				// Gives devices of all kinds, cameras and speakers included, hence the filter on
				// the kind.
				const all = await navigator.mediaDevices.enumerateDevices();
				// An entry with the id "default" would double the option that the component adds
				// itself.
				setDevices(all.filter(({ kind, deviceId }) => kind === "audioinput" && deviceId !== SYSTEM_DEFAULT));
			});
		// The event reports later changes only, so the first list has to be fetched here.
		list();
		navigator.mediaDevices.addEventListener("devicechange", list);
		return () => navigator.mediaDevices.removeEventListener("devicechange", list);
	}, []);
	return devices;
}
