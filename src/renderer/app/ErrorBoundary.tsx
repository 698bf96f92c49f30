/*
 * Catches errors thrown while its children render, logs them, and shows a translated message with
 * a button that reloads the page.
 */
import { Component, type ErrorInfo, type ReactNode } from "react";
import { Button } from "#renderer/ui/Button.tsx";
import { ErrorState } from "#renderer/ui/Places.tsx";
import { i18n } from "./i18n.ts";
import { logger } from "./logger.ts";

/** Stands outside every provider: whatever fails to draw below it leaves a way back. */
export class ErrorBoundary extends Component<
	{ children: ReactNode },
	{ error: Error | null; hasError: boolean }
> {
	/**
	 * A separate flag is needed because anything can be thrown: a thrown string leaves error null,
	 * yet must still bring up the error screen.
	 */
	override state = { error: null as Error | null, hasError: false };

	static getDerivedStateFromError(error: unknown) {
		return { hasError: true, error: error instanceof Error ? error : null };
	}

	override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
		logger.error("[ErrorBoundary] Uncaught error:", { message: String(error), componentStack });
	}

	override render() {
		if (!this.state.hasError) return this.props.children;
		// Texts come from the i18n instance itself, as a class component can't call the
		// translation hook.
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
