import type { Remover, ShellPage } from "#types/shell.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

/** A page that crashed, was closed or was loaded anew knows nothing of what it has begun. */
export function onPageGone(page: ShellPage, onGone: () => void): Remover {
	let isLoading = page.isLoadingMainFrame;
	const onLoaded = () => {
		if (!isLoading) onGone();
		isLoading = false;
	};
	return joinStops([
		page.on("loaded", onLoaded),
		page.on("process-gone", onGone),
		page.on("destroyed", onGone),
	]);
}
