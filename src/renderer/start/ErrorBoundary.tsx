import { Component, type ErrorInfo, type ReactNode } from "react";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { ErrorState } from "#renderer/ui/Places.tsx";

const RELOADS = "reloadedAfterFaults";
const MOST_RELOADS = 3;
const WITHIN_MS = 60_000;

/** A floating window has no room for a message and its button. One that fails again and again stays as it is. */
export function reloadByItself(now = Date.now(), reload = () => location.reload()): void {
	const recent = (sessionStorage.getItem(RELOADS) ?? "")
		.split(",")
		.filter((at) => Math.abs(now - Number(at)) < WITHIN_MS);
	if (recent.length >= MOST_RELOADS) return;
	sessionStorage.setItem(RELOADS, [...recent, now].join());
	reload();
}

/** Stands outside every provider: whatever fails to draw below it leaves a way back. */
export class ErrorBoundary extends Component<
	{ children: ReactNode },
	{ error: Error | null; hasError: boolean }
> {
	override state = { error: null as Error | null, hasError: false };

	static getDerivedStateFromError(error: unknown) {
		return { hasError: true, error: error instanceof Error ? error : null };
	}

	override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
		logger.error("[ErrorBoundary] Uncaught error:", { message: String(error), componentStack });
		if (document.documentElement.classList.contains("floating")) reloadByItself();
	}

	override render() {
		if (!this.state.hasError) return this.props.children;
		return (
			<ErrorState
				className="h-screen"
				title={i18n.t("errorBoundary.title")}
				description={i18n.t("errorBoundary.description")}
				detail={this.state.error?.message}
				action={<Button onClick={() => location.reload()}>{i18n.t("errorBoundary.reload")}</Button>}
			/>
		);
	}
}
