import { lazy, Suspense } from "react";

const WidgetPage = lazy(() => import("#renderer/ui/gallery/WidgetPage.tsx"));

export function AppRouter() {
	return (
		<Suspense>
			<WidgetPage />
		</Suspense>
	);
}
