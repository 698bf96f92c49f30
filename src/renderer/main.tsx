import "./app/app.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { AppRouter } from "./app/AppRouter.tsx";
import { ErrorBoundary } from "./app/ErrorBoundary.tsx";
import { windowKind } from "./app/windowKind.ts";
import { ToastProvider } from "./ui/toasts/ToastProvider.tsx";

createRoot(document.querySelector("#root")!).render(
	<StrictMode>
		<ErrorBoundary>
			<ToastProvider isControlPanel={windowKind === "controlPanel"} recordError={() => {}}>
				<AppRouter />
			</ToastProvider>
		</ErrorBoundary>
	</StrictMode>,
);
