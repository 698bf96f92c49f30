import { Suspense } from "react";
import { useTheme } from "#renderer/settings/useTheme.ts";
import { MainWindowSwitch } from "#renderer/start/MainWindowSwitch.tsx";
import { connect } from "./connect.ts";
import { Listening } from "./Listening.tsx";
import { markedScreens } from "./screens.tsx";
import { findWindowMarker } from "./windowKind.ts";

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
