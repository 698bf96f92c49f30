// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { takeKeptKeys } from "#renderer/ui/keptKeys.ts";
import { MainWindowSwitch } from "./MainWindowSwitch.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
vi.hoisted(() => history.replaceState(null, "", "?panel=true"));
vi.mock("#renderer/start/screens.tsx", () => ({
	screens: { ReauthGate: () => "Sign in", ControlPanel: () => "Panel" },
	warmUp: () => {},
}));
vi.mock("./StartupSplash.tsx", async () => {
	const { useEffect } = await import("react");
	return {
		StartupSplash: ({ onSequenceComplete }: { onSequenceComplete(): void }) =>
			useEffect(() => (state.isSplashSeen ? onSequenceComplete() : undefined)),
	};
});
const state = vi.hoisted(() => ({
	isReady: true,
	needsReauth: true,
	isSplashSeen: true,
	askForMeeting: () => {},
}));
vi.mock("#renderer/app/bridge.ts", async () => {
	const { standInBridge } = await import("#renderer/bridge/standInBridge.ts");
	const onMeetingNoteNavigationPending = (askForMeeting: () => void) => {
		Object.assign(state, { askForMeeting });
		return () => {};
	};
	return { bridge: standInBridge({ onMeetingNoteNavigationPending }) };
});
vi.mock("./useStartupBootstrap.ts", () => ({ useStartupBootstrap: () => state }));

test("a session that ends elsewhere takes no recording out of sight", async () => {
	const place = document.createElement("div");
	useMeetingRecordingStore.setState({ isRecording: true });
	await act(async () => createRoot(place).render(<MainWindowSwitch />));
	expect(place.textContent).toBe("Panel");
	await act(async () => useMeetingRecordingStore.setState({ isRecording: false }));
	expect(place.textContent).toBe("Sign in");
});

test("a meeting that is to be recorded doesn't wait until the splash has been seen", async () => {
	const place = document.createElement("div");
	Object.assign(state, { needsReauth: false, isSplashSeen: false });
	await act(async () => createRoot(place).render(<MainWindowSwitch />));
	expect(place.textContent).toBe("");
	await act(async () => state.askForMeeting());
	expect(place.textContent).toBe("Panel");
});

test("what is typed after Ctrl+N while the splash stands is kept for the new note", async () => {
	localStorage.setItem("onboardingCompleted", "true");
	state.isReady = false;
	await act(async () => createRoot(document.createElement("div")).render(<MainWindowSwitch />));
	dispatchEvent(new KeyboardEvent("keydown", { key: "n", ctrlKey: true }));
	(document.activeElement as HTMLTextAreaElement).value = "Tuesday";
	expect(takeKeptKeys()).toBe("Tuesday");
});
