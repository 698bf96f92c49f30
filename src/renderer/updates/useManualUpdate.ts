import { useCallback, useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { ManualUpdatePlan } from "#types/updates.ts";

/** A missing plan isn't reported: a build that can't download refuses to. */
const askPlan = async (): Promise<ManualUpdatePlan | null> =>
	(await bridge.getManualUpdatePlan().catch(() => null)) ?? null;

/** For builds that people update by hand: `openIfNeeded` comes before every download. */
export function useManualUpdate() {
	const [plan, setPlan] = useState<ManualUpdatePlan | null>(null);
	const [isKnown, setIsKnown] = useState(false);
	const [dialogOpen, setDialogOpen] = useState(false);
	useEffect(() => {
		let isGone = false;
		void askPlan().then((answer) => {
			if (isGone) return;
			if (answer) setPlan(answer);
			setIsKnown(true);
		});
		return () => {
			isGone = true;
		};
	}, []);

	/** True when the guide has opened and nothing must be downloaded. */
	const openIfNeeded = useCallback(async (): Promise<boolean> => {
		const fresh = await askPlan(); // version and notes came with the last check
		if (fresh) setPlan(fresh);
		if (!fresh?.manualInstall) return false;
		setDialogOpen(true);
		return true;
	}, []);
	const manualInstall = plan?.manualInstall === true;
	return { plan, isKnown, manualInstall, dialogOpen, setDialogOpen, openIfNeeded };
}
