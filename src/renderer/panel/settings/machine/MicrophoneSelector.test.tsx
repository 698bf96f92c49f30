// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

// React looks for this flag on the global object; without it, updates made in `act` bring
// warnings.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * What the fake system reports. Each test fills it before `open`, and `plug` swaps it later.
 */
let devices: Partial<MediaDeviceInfo>[];
const getUserMedia = vi.fn<() => Promise<unknown>>();
/**
 * An EventTarget, so that `plug` can send "devicechange" to whoever listens.
 */
const mediaDevices = Object.assign(new EventTarget(), {
	enumerateDevices: async () => devices.map((device) => ({ kind: "audioinput", ...device })),
	getUserMedia,
});
Object.assign(navigator, { mediaDevices });

let root: Root;
beforeEach(() => {
	localStorage.clear();
	// The reset also drops outcomes that were queued with `Once`. By default, opening succeeds and
	// gives no tracks to stop.
	getUserMedia.mockReset().mockResolvedValue({ getTracks: () => [] });
});
afterEach(() => act(() => root.unmount()));

async function open(settings: Record<string, string> = {}) {
	// Stored before the window and the component are loaded, so that they start with these
	// settings.
	Object.assign(localStorage, settings);
	const { getSettings } = await openTestWindow();
	const { MicrophoneSelector } = await import("./MicrophoneSelector.tsx");
	const place = document.createElement("div");
	root = createRoot(place);
	// The async form also waits for the listing that the component starts in an effect.
	await act(async () => root.render(<MicrophoneSelector />));
	return {
		getSettings,
		place,
		note: () => place.querySelector("[role=status]")?.textContent,
		shown: () => place.querySelector("[role=combobox]")?.textContent,
		// The new list must be in place before the event goes out, since the event makes the
		// component read it.
		plug: (next: typeof devices) => {
			devices = next;
			return act(async () => void mediaDevices.dispatchEvent(new Event("devicechange")));
		},
	};
}
const desk = { deviceId: "desk", label: "Desk USB" };

test("the built-in microphone that is preferred is named, or missed", async () => {
	devices = [desk, { deviceId: "own", label: "Internal Microphone" }];
	const { note, plug } = await open();
	expect(note()).toBe("Using: Internal Microphone");
	await plug([desk]);
	expect(note()).toBe("No built-in microphone detected. Using system default.");
	expect(getUserMedia).not.toHaveBeenCalled(); // they have names already
});

test("without a choice the first microphone is taken; one that was pulled out stays chosen, and so does the system's", async () => {
	devices = [desk];
	const { getSettings, shown, plug } = await open({ preferBuiltInMic: "false" });
	expect([getSettings().selectedMicDeviceId, shown()]).toEqual(["desk", "Desk USB"]);
	await plug([{ deviceId: "1234567890", label: "" }]);
	// The stored choice is no longer among the devices, so the select shows a stand-by entry for
	// it and the setting is left alone.
	expect([getSettings().selectedMicDeviceId, shown()]).toEqual(["desk", "Unknown Device"]);
	expect(getUserMedia).toHaveBeenCalledOnce(); // to learn the name
	getSettings().setSelectedMicDeviceId("");
	await plug([desk]);
	expect(shown()).toBe("System Default");
});

test("a refusal is told in place of the list, and can be tried again", async () => {
	// A device without a label makes the component ask for access, which the next line refuses
	// once.
	devices = [{ deviceId: "", label: "" }];
	getUserMedia.mockRejectedValueOnce(new DOMException("", "NotAllowedError"));
	const { place, shown } = await open({ preferBuiltInMic: "false" });
	expect([place.textContent.includes("Unable to access microphone"), shown()]).toEqual([true, undefined]);
	// This one has a label, so the second try lists it without asking for access.
	devices = [desk];
	await act(async () => place.querySelector<HTMLElement>("[aria-label=Refresh]")?.click());
	expect(shown()).toBe("Desk USB");
});
