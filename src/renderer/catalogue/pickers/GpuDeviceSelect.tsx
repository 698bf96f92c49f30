/*
 * Loads the graphics cards and the saved choice for one purpose, and writes a new choice back
 * through the bridge. Both are requested together and shown together, so the list doesn't appear
 * with a wrong card selected. A changed purpose starts a new request and makes the old one's
 * answer void.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { SettingRow } from "#renderer/ui/Rows.tsx";
import { Select, type SelectOption } from "#renderer/ui/Select.tsx";
import type { GpuPurpose } from "#types/engines.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Which graphics card a local engine runs on; nothing where there is no choice. */
export function GpuDeviceSelect({ purpose }: { purpose: GpuPurpose }) {
	const { t } = useTranslation();
	const [options, setOptions] = useState<SelectOption[]>([]);
	// The select works with strings, so the index is kept as one and turned into a number only
	// when it is saved.
	const [chosen, setChosen] = useState("0");
	useEffect(() => {
		let isGone = false;
		const show = ([gpus, index]: [Awaited<ReturnType<typeof bridge.listGpus>>, string]) => {
			if (isGone) return;
			setOptions(
				gpus.map(({ index: value, name, vramMb }) => ({
					value: String(value),
					label: `GPU ${value}: ${name}${vramMb ? ` (${Math.round(vramMb / 1024)}GB)` : ""}`,
				})),
			);
			setChosen(index);
		};
		const request = Promise.all([bridge.listGpus(), bridge.getGpuDeviceIndex(purpose)]).then(show);
		inBackground(logger, "Listing the graphics cards", request);
		return () => {
			isGone = true;
		};
	}, [purpose]);
	// Also the case until the cards have arrived, or if the request fails.
	if (options.length < 2) return null;

	const choose = (index: string) => {
		// Shown at once, without waiting for the bridge; a failed save doesn't set it back.
		setChosen(index);
		inBackground(logger, "Changing the graphics card", bridge.setGpuDeviceIndex(purpose, Number(index)));
	};
	return (
		<SettingRow
			label={t(`settingsPage.${purpose}.gpuDevice.title`)}
			description={t(`settingsPage.${purpose}.gpuDevice.description`)}
		>
			<Select className="w-72 max-w-full" value={chosen} onChange={choose} options={options} />
		</SettingRow>
	);
}
