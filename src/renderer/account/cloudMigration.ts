import { useEffect } from "react";
import { create } from "zustand";
import { STEP_KEY } from "#renderer/account/onboardingState.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { isRouteAvailable } from "#utils/catalogue/presets/engineRoutes.ts";
import { BY_ACCOUNT } from "#utils/speech/whoHears.ts";
import { useAuth } from "./useAuth.ts";

const WANTED = "pendingCloudMigration";
const NOTICE_SEEN = "cloudMigrationShown";

/** Whether the user has just been given the cloud's recognition, and hasn't read of it yet. */
export const useCloudNotice = create(() => ({ isShown: false }));

/** The first run begins again, with the sign-in. Where there is a cloud, its recognition follows. */
export function beginWithSignIn(): void {
	if (isRouteAvailable("talvenmarkCloud")) localStorage.setItem(WANTED, "true");
	localStorage.setItem(STEP_KEY, "0");
	localStorage.removeItem("onboardingCompleted");
	location.reload();
}

/** For whoever has asked for it, as soon as they are signed in. */
export function useCloudMigration(): void {
	const { isLoaded, isSignedIn } = useAuth();
	useEffect(() => {
		if (!isLoaded || !isSignedIn || !isRouteAvailable("talvenmarkCloud")) return;
		if (localStorage.getItem(WANTED) !== "true" || localStorage.getItem(NOTICE_SEEN) === "true") return;
		assignSpeech(BY_ACCOUNT);
		localStorage.removeItem(WANTED);
		useCloudNotice.setState({ isShown: true });
	}, [isLoaded, isSignedIn]);
}
