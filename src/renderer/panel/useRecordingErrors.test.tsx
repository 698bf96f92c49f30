// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { MeetingRecordingState } from "#renderer/meetings/meetingRecordingStore.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import type { RecordingTrouble } from "#types/meetings.ts";
import type { NoteItem } from "#types/store.ts";
import { captureError } from "#utils/meetings/captureErrors.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("of two troubles each is told until it is over, and in the overlay only until somebody reads it here", async () => {
	let inOverlay: RecordingTrouble | null = null;
	const tellRecordingTrouble = (told: RecordingTrouble | null) => void (inOverlay = told);
	await openTestWindow({ tellRecordingTrouble });
	await import("#renderer/app/i18n.ts").then(({ textsAreThere }) => textsAreThere);
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { useRecordingErrors } = await import("./useRecordingErrors.tsx");
	const { useMeetingRecordingStore } = await import("#renderer/meetings/meetingRecordingStore.ts");
	const Listener = () => {
		useRecordingErrors();
		return null;
	};
	vi.spyOn(document, "hasFocus").mockReturnValue(false);
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<Listener />
			</ToastProvider>,
		),
	);
	const set = (state: Partial<MeetingRecordingState>) =>
		act(async () => useMeetingRecordingStore.setState(state));
	const told = () =>
		[...document.querySelectorAll(".toast:not(.is-leaving) b")].map(({ textContent }) => textContent);

	const [others, mine] = [
		captureError("notes.capture.systemAudioLost"),
		captureError("notes.capture.microphoneLost"),
	];
	await set({ troubles: [others], error: others });
	await set({ troubles: [others, mine], error: mine });
	expect([told().length, inOverlay]).toMatchObject([2, { title: "The microphone is gone" }]);
	await set({ troubles: [others] });
	const title = "The computer’s sound is no longer recorded";
	expect([told(), inOverlay]).toMatchObject([[title], { title }]);
	const readHere = () => act(async () => void dispatchEvent(new Event("focus")));
	await readHere();
	expect([told(), inOverlay]).toEqual([[title], null]);
	await set({ troubles: [] });
	expect(told()).toEqual([]);
	await set({ error: captureError("notes.capture.interrupted") }); // stands for some seconds only
	expect(inOverlay).not.toBeNull();
	await readHere();
	expect([told().length, inOverlay]).toEqual([1, null]);

	const recorded = { id: 1, title: "Budget" } as NoteItem;
	await set({ error: { ...captureError("notes.capture.interrupted"), recorded } });
	expect(told()).toContain("The recording was interrupted · Budget");
	await set({ isAnnouncing: true }); // by another way than its button
	expect([told().length, inOverlay]).toEqual([1, null]);
	await act(async () => root.unmount());
});
