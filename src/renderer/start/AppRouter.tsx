import { Suspense } from "react";
import { Listening } from "#renderer/app/Listening.tsx";
import { findWindowMarker } from "#renderer/app/windowKind.ts";
import { useTheme } from "#renderer/settings/useTheme.ts";
import { MainWindowSwitch } from "#renderer/start/MainWindowSwitch.tsx";
import { connect } from "./connect.ts";
import { markedScreens } from "./screens.tsx";

const marker = findWindowMarker(location.search);
connect();

/** Every window loads the same page; its address says what it is, for as long as it lives. */
export function AppRouter() {
	useTheme();
	if (!marker) return <MainWindowSwitch />;
	const Screen = markedScreens[marker];
	return (
		<Suspense>
			{Screen && <Screen />}
			<Listening />
		</Suspense>
	);
}
