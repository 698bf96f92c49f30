import "./app/app.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { I18nextProvider } from "react-i18next";
import { AppRouter } from "./app/AppRouter.tsx";
import { ErrorBoundary } from "./app/ErrorBoundary.tsx";
import { i18n } from "./app/i18n.ts";
import { isControlPanel } from "./app/windowKind.ts";
import { addNotification } from "./notices/notificationStore.ts";
import { SettingsProvider } from "./settings/SettingsProvider.tsx";
import { ToastProvider } from "./ui/toasts/ToastProvider.tsx";

const recordError = (title: string, description: string) =>
	addNotification({ type: "error", title, description });

createRoot(document.querySelector("#root")!).render(
	<StrictMode>
		<ErrorBoundary>
			<I18nextProvider i18n={i18n}>
				<SettingsProvider>
					<ToastProvider isControlPanel={isControlPanel(location)} recordError={recordError}>
						<AppRouter />
					</ToastProvider>
				</SettingsProvider>
			</I18nextProvider>
		</ErrorBoundary>
	</StrictMode>,
);
