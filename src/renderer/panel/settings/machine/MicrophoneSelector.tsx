/*
 * Lets the user prefer the built-in microphone or pick one from a list. `useMicrophones` reads the
 * devices on mounting, whenever the system reports a change and when the refresh button is
 * pressed; the rest only draws its result. With the preference on, a note names the built-in
 * microphone or says that there is none. With it off, there is either the select or, after a
 * failed reading, an error row with the same refresh button.
 */
import { Check, RefreshCw, TriangleAlert } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { listMicrophones } from "#renderer/dictation/capture/micDeviceSync.ts";
import { onDeviceChange } from "#renderer/dictation/capture/microphone.ts";
import { SettingControl, SettingSwitch } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import type { AudioDevice } from "#types/settings.ts";
import { isSystemDefault } from "#utils/dictation/builtInMicrophone.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

const text = "microphoneSettings";

/** The microphone that dictations are heard with. */
export function MicrophoneSelector() {
	const { t } = useTranslation();
	const prefersBuiltIn = useSettingsStore((state) => state.preferBuiltInMic);
	const { devices, isReading, hasFailed, read } = useMicrophones();
	return (
		<SettingGroup
			id="settings-microphone"
			title={t("settingsPage.general.microphone.title")}
			description={t("settingsPage.general.microphone.description")}
		>
			<SettingSwitch name="preferBuiltInMic" text={`${text}.preferBuiltIn.label`} />
			{prefersBuiltIn && devices.length > 0 && <BuiltInNote devices={devices} />}
			{!prefersBuiltIn && hasFailed && (
				<SettingRow
					label={t(`${text}.inputDevice`)}
					description={<span className="text-destructive">{t(`${text}.errors.unableToAccess`)}</span>}
				>
					<ReadAgain isReading={isReading} onClick={read} />
				</SettingRow>
			)}
			{!prefersBuiltIn && !hasFailed && (
				<SettingControl
					name="selectedMicDeviceId"
					text={`${text}.inputDevice`}
					description={`${text}.helpText`}
				>
					{({ label, value, onChange }) => (
						<span className="flex max-w-full items-center gap-1">
							<ReadAgain isReading={isReading} onClick={read} />
							<DeviceSelect label={label} value={value} onChange={onChange} devices={devices} />
						</span>
					)}
				</SettingControl>
			)}
		</SettingGroup>
	);
}

/**
 * Drawn only once devices are listed, so the warning doesn't flash up before the first reading has
 * ended.
 */
function BuiltInNote({ devices }: { devices: readonly AudioDevice[] }) {
	const { t } = useTranslation();
	const builtIn = devices.find(({ isBuiltIn }) => isBuiltIn);
	return (
		<p
			role="status"
			className={`flex items-center gap-1.5 -mt-1.5 px-4 pb-3 text-sm ${builtIn ? "text-success" : "text-warning"}`}
		>
			<Icon of={builtIn ? Check : TriangleAlert} size="sm" />
			{builtIn ? t(`${text}.using`, { device: builtIn.label }) : t(`${text}.noBuiltInDetected`)}
		</p>
	);
}

/**
 * `aria-disabled` alone stops no clicks, so the handler is taken away as well while a reading is
 * under way.
 */
function ReadAgain({ isReading, onClick }: { isReading: boolean; onClick: () => void }) {
	const { t } = useTranslation();
	return (
		<IconButton
			icon={RefreshCw}
			label={t("common.refresh")}
			aria-disabled={isReading || undefined}
			className={isReading ? "[&>.icon]:animate-spin" : undefined}
			onClick={isReading ? undefined : onClick}
		/>
	);
}

interface DeviceSelectProps {
	label: string;
	/** "" is the system's default. */
	value: string;
	onChange: (deviceId: string) => void;
	devices: readonly AudioDevice[];
}
function DeviceSelect({ devices, value: chosen, ...select }: DeviceSelectProps) {
	const { t } = useTranslation();
	// Whatever id counts as the system's default is shown as "". Such devices are also filtered
	// out below, so the default stands in the list once.
	const value = isSystemDefault(chosen) ? "" : chosen;
	const options = devices
		.filter(({ deviceId }) => !isSystemDefault(deviceId))
		.map(({ deviceId, label, isBuiltIn }) => ({
			value: deviceId,
			label: isBuiltIn ? `${label} ${t(`${text}.builtIn`)}` : label,
		}));
	// A chosen device that is unplugged gets an entry of its own, or the select would have no
	// option for its value. With "desk" chosen and only "own" listed, "desk" is added as an
	// unknown device. While no devices are listed its label stays blank, because nothing is known
	// about it yet.
	const isKnown = value === "" || options.some((option) => option.value === value);
	return (
		<Select
			{...select}
			value={value}
			placeholder={t(`${text}.selectPlaceholder`)}
			options={[
				{ value: "", label: t(`${text}.systemDefault`) },
				...options,
				...(isKnown ? [] : [{ value, label: devices.length > 0 ? t(`${text}.unknownDevice`) : "" }]),
			]}
		/>
	);
}

/** Microphones have no names until one of them was allowed. Opening one changes how some headsets sound, so it is the last resort. */
async function readMicrophones(): Promise<AudioDevice[]> {
	// One named audio input is proof enough that names may be read. With no audio input at all
	// this asks too, and the request then fails.
	const known = await navigator.mediaDevices.enumerateDevices();
	if (!known.some(({ kind, label }) => kind === "audioinput" && label)) {
		const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
		// The stream was only needed for the permission; a track left running would keep the
		// microphone in use.
		for (const track of stream.getTracks()) track.stop();
	}
	return listMicrophones();
}

function useMicrophones() {
	const [devices, setDevices] = useState<readonly AudioDevice[]>([]);
	// True from the start, as the first reading begins on mounting.
	const [isReading, setIsReading] = useState(true);
	const [hasFailed, setHasFailed] = useState(false);
	// Its identity must stay the same, or the effect below would list the devices and subscribe
	// again at each render. On a failure the devices found earlier are kept.
	const read = useCallback(async () => {
		setIsReading(true);
		try {
			const found = await readMicrophones();
			setDevices(found);
			setHasFailed(false);
			// Read after the wait rather than taken from a render, so a setting changed in the
			// meantime counts.
			const { preferBuiltInMic, setSelectedMicDeviceId } = getSettings();
			// The storage is asked directly because null, for never chosen, has to be told apart
			// from "". Only in the first case is the first device taken, and an empty list sets
			// nothing.
			const isChosen = localStorage.getItem("selectedMicDeviceId") !== null; // "" is the system's
			if (!preferBuiltInMic && !isChosen && found[0]) setSelectedMicDeviceId(found[0].deviceId);
		} catch (error) {
			logger.warn("The microphones can't be listed", error);
			setHasFailed(true);
		} finally {
			setIsReading(false);
		}
	}, []);
	useEffect(() => {
		inBackground(logger, "Listing the microphones", read);
		return onDeviceChange(read);
	}, [read]);
	return { devices, isReading, hasFailed, read: () => void read() };
}
