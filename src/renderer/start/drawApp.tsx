/*
 * Mounts the React tree of a window once its texts, and in the control panel the splash font, have
 * loaded. The window's kind is read from its address when the module is loaded, which also starts
 * the font request before drawApp is called.
 */
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { I18nextProvider } from "react-i18next";
import { i18n, textsAreThere } from "#renderer/app/i18n.ts";
import { findWindowMarker, isControlPanel } from "#renderer/app/windowKind.ts";
import { addNotification } from "#renderer/notices/notificationStore.ts";
import { tellUnseen } from "#renderer/notices/tellUnseen.ts";
import { SettingsProvider } from "#renderer/settings/SettingsProvider.tsx";
import { ToastProvider } from "#renderer/ui/toasts/ToastProvider.tsx";
import { keepKeyboardInText } from "#renderer/ui/writtenText.ts";
import { AppRouter } from "./AppRouter.tsx";
import { ErrorBoundary } from "./ErrorBoundary.tsx";
import { TextMenu } from "./TextMenu.tsx";

const recordError = (title: string, description: string) =>
	addNotification({ type: "error", title, description });

/** Else the splash begins with the letters of another font. */
const splashFont = isControlPanel(location)
	? document.fonts.load('12px "Press Start 2P"').catch(() => {})
	: undefined;
/**
 * True for the window that is neither the control panel nor marked in its address; only there do
 * toasts get tellUnseen.
 */
const isOverlay = !isControlPanel(location) && !findWindowMarker(location.search);

export async function drawApp(): Promise<void> {
	keepKeyboardInText();
	// A font that fails to load is already caught above and delays nothing further, but a
	// rejection of textsAreThere would leave the window undrawn.
	await Promise.all([textsAreThere, splashFont]);
	// The error boundary is outermost so that it also catches what the providers throw while
	// rendering. TextMenu needs the translations, so it stays inside their provider.
	createRoot(document.querySelector("#root")!).render(
		<StrictMode>
			<ErrorBoundary>
				<I18nextProvider i18n={i18n}>
					<SettingsProvider>
						<ToastProvider
							isControlPanel={isControlPanel(location)}
							recordError={recordError}
							tell={isOverlay ? tellUnseen : undefined}
						>
							<AppRouter />
							<TextMenu />
						</ToastProvider>
					</SettingsProvider>
				</I18nextProvider>
			</ErrorBoundary>
		</StrictMode>,
	);
}
