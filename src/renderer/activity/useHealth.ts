/*
 * Reads service health and usage figures once on mounting and again on refresh. Both paths merge
 * the answer into one state, where null stands for a failed read and spreads nothing over the
 * earlier figures.
 */
import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { DashboardStats, ServiceHealth } from "#types/activity.ts";

interface Figures {
	services: ServiceHealth | null;
	stats: DashboardStats | null;
}
interface Health extends Figures {
	isLoading: boolean;
	hasFailed: boolean;
}

async function readFigures(): Promise<Figures | null> {
	try {
		// Both calls must succeed: if either rejects, neither result is used.
		const [services, stats] = await Promise.all([bridge.getServiceHealth(), bridge.getAppMetrics()]);
		return { services, stats };
	} catch (error) {
		logger.warn("The health figures could not be read", error);
		return null;
	}
}
/** Known figures stay when they can't be read again. */
const withFigures =
	(figures: Figures | null) =>
	(before: Health): Health => ({ ...before, ...figures, isLoading: false, hasFailed: figures === null });

/** What is known about services and use. */
export function useHealth() {
	const [health, setHealth] = useState<Health>({
		services: null,
		stats: null,
		isLoading: true,
		hasFailed: false,
	});
	// The void makes the effect return undefined, since React would take a returned promise for a
	// cleanup function.
	useEffect(() => void readFigures().then((figures) => setHealth(withFigures(figures))), []);
	const refresh = () => {
		// Only the flags change here, so the earlier figures stay visible during the read.
		setHealth((before) => ({ ...before, isLoading: true, hasFailed: false }));
		void readFigures().then((figures) => setHealth(withFigures(figures)));
	};
	return { ...health, refresh };
}
