import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { MachineProfile } from "#types/platform.ts";

let known: MachineProfile | null = null;
let loading: Promise<MachineProfile | null> | null = null;

/** Callers of the same moment share one request. */
async function load(): Promise<MachineProfile | null> {
	if (known) return known;
	loading ??= bridge
		.getSystemHardwareProfile()
		.then((profile) => (known = profile))
		.catch(() => null) // the main process has logged it, and the next screen asks again
		.finally(() => {
			loading = null;
		});
	return loading;
}

/** What this computer can hold; null until it is known, and models are offered without a grade. */
export function useHardwareProfile(): MachineProfile | null {
	const [profile, setProfile] = useState(known);
	useEffect(() => void load().then(setProfile), []);
	return profile;
}
