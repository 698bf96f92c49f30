/*
 * Mounts the gallery page and lets the query string choose what it shows: one account dialog, one
 * control panel view, the pickers, or else the collection of parts. The providers for settings,
 * toasts and tooltips wrap whichever page is chosen, and nothing is rendered until the texts have
 * been awaited.
 */
import "./gallery.css";
import { lazy, StrictMode, Suspense } from "react";
import { createRoot } from "react-dom/client";
import { textsAreThere } from "#renderer/app/i18n.ts";
import { SettingsProvider } from "#renderer/settings/SettingsProvider.tsx";
import { useTheme } from "#renderer/settings/useTheme.ts";
import { Tooltips } from "#renderer/ui/Tooltip.tsx";
import { ToastProvider } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { ControlPanelView } from "#renderer/windows/panelStore.ts";
import { AccountPage } from "./AccountPage.tsx";
import { Gallery } from "./Gallery.tsx";
import { PickersPage } from "./PickersPage.tsx";

// It brings the whole control panel along.
const ViewPage = lazy(() => import("./ViewPage.tsx"));

function Themed() {
	useTheme();
	const query = new URLSearchParams(location.search);
	const view = query.get("view") as ControlPanelView | null;
	const dialog = query.get("account");
	if (dialog) return <AccountPage dialog={dialog} />;
	if (view) {
		return (
			<Suspense>
				<ViewPage view={view} />
			</Suspense>
		);
	}
	// `?pickers` has no value to read, so it is recognised by the start of the query:
	// `?x=1&pickers` would end at the gallery.
	return location.search.startsWith("?pickers") ? <PickersPage /> : <Gallery />;
}

await textsAreThere;
createRoot(document.querySelector("#root")!).render(
	<StrictMode>
		<SettingsProvider>
			<ToastProvider isControlPanel recordError={() => {}}>
				<Tooltips>
					<Themed />
				</Tooltips>
			</ToastProvider>
		</SettingsProvider>
	</StrictMode>,
);
