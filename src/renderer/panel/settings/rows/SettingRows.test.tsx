// @vitest-environment happy-dom
import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { beforeEach, expect, test } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

// Tells React that act is used here; without it, React warns about updates in tests.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
// What one test has stored must not reach the next.
beforeEach(() => localStorage.clear());

/**
 * Only the type is imported here, which loads nothing. The module itself is loaded in draw, after
 * the test window is open.
 */
type Rows = typeof import("./SettingRows.tsx");
async function draw(row: (rows: Rows) => ReactNode) {
	const { getSettings } = await openTestWindow();
	const rows = await import("./SettingRows.tsx");
	const place = document.body.appendChild(document.createElement("div"));
	// act waits until the row is drawn and its effects have run, so the buttons can be collected
	// right after.
	act(() => createRoot(place).render(row(rows)));
	// Collected once: React updates these elements in place, so tests can read them again after a
	// click.
	return { place, getSettings, buttons: [...place.querySelectorAll("button")] };
}

// The setting is the same in each case, since only the text's key decides which description is
// found. The last key has none, and then no "small" element may be drawn.
test.each([
	["settingsPage.general.startup.startMinimized", "Launch without showing the control panel window"],
	["settings.language.uiLabel", "Choose the language used throughout Corvalen's interface"],
	[
		"settingsPage.general.recordHotkey.title",
		"Starts or stops a recording from any app. It records into your dictation note, or the note you have open, or a new one",
	],
	["settingsPage.general.hotkey.activationMode", undefined],
] as const)("%s finds its description", async (text, description) => {
	const { place } = await draw(({ SettingSwitch }) => <SettingSwitch name="startMinimized" text={text} />);
	expect(place.querySelector("small")?.textContent).toBe(description);
});

test("a switch shows its setting and changes it", async () => {
	const { buttons, getSettings } = await draw(({ SettingSwitch }) => (
		<SettingSwitch name="startMinimized" text="settingsPage.general.startup.startMinimized" />
	));
	// The same element is read before and after the click, which shows that the row follows the
	// store.
	const [toggle] = buttons;
	expect([toggle?.getAttribute("aria-label"), toggle?.getAttribute("aria-checked")]).toEqual([
		"Start minimized",
		"false",
	]);
	act(() => toggle?.click());
	expect([getSettings().startMinimized, toggle?.getAttribute("aria-checked")]).toEqual([true, "true"]);
});

// The choices are passed as push, tap, but the table has tap first. So the buttons read Tap, Hold,
// and the second one stores "push".
test("choices stand in the order of the settings table", async () => {
	const { buttons, getSettings } = await draw(({ SettingSegmented }) => (
		<SettingSegmented
			name="activationMode"
			text="settingsPage.general.hotkey.activationMode"
			choices={{ push: "common.hold", tap: "common.tap" }}
		/>
	));
	expect(buttons.map((button) => button.textContent)).toEqual(["Tap", "Hold"]);
	act(() => buttons[1]?.click());
	expect(getSettings().activationMode).toBe("push");
});

test("a number counts when it is complete, and is held within its limits", async () => {
	const { place, getSettings } = await draw(({ SettingNumber }) => (
		<SettingNumber
			name="batchTranscriptionChunkSeconds"
			text="settingsPage.transcription.batch.chunkDurationLabel"
			step={15}
		/>
	));
	const input = place.querySelector("input")!;
	// The events must bubble, because React listens at the root and not on the input.
	const happen = (event: string) => act(() => void input.dispatchEvent(new Event(event, { bubbles: true })));
	const type = (text: string) => {
		// React puts its own value property on the element to track changes. Assigning input.value
		// would go through it, and React would then take the input event for no change; the
		// prototype's setter goes around it.
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(input, text);
		happen("input");
	};
	// Each entry holds the text shown while typing, the setting at that time, the setting after
	// "change", and the text shown then. For "12" the setting stays 45 during typing, then becomes
	// 30, the lower limit. An empty field is no number, so 300 stays and is shown again.
	const stored: unknown[] = [];
	for (const text of ["4", "45", "12", "999", ""]) {
		type(text);
		const shown = input.value;
		const meanwhile = getSettings().batchTranscriptionChunkSeconds;
		happen("change"); // as browsers say it: on Enter, on leaving the field, at a step of its arrows
		stored.push([shown, meanwhile, getSettings().batchTranscriptionChunkSeconds, input.value]);
	}
	// The limits come from the settings table, the step from the row's property.
	expect([input.min, input.max, input.step]).toEqual(["30", "300", "15"]);
	expect(stored).toEqual([
		["4", 30, 30, "30"],
		["45", 30, 45, "45"],
		["12", 45, 30, "30"],
		["999", 30, 300, "300"],
		["", 300, 300, "300"],
	]);
});

test("a row takes only a setting of its kind and texts that exist", () => {
	// A text that exists, so that each row below is wrong only in the point its comment names.
	const text = "common.tap";
	const wrong = ({ SettingSwitch, SettingSelect, SettingNumber }: Rows) => [
		// @ts-expect-error no setting
		<SettingSwitch key="" name="startMinimised" text={text} />,
		// @ts-expect-error no flag
		<SettingSwitch key="" name="theme" text={text} />,
		// @ts-expect-error no text
		<SettingSwitch key="" name="startMinimized" text="common.tip" />,
		// @ts-expect-error any text would do
		<SettingSelect key="" name="whisperModel" text={text} choices={{}} />,
		// @ts-expect-error a choice without a name
		<SettingSelect key="" name="activationMode" text={text} choices={{ tap: text }} />,
		// @ts-expect-error no limits
		<SettingNumber key="" name="autoGroupIdleTimeoutMs" text={text} />,
	];
	// The rows are never drawn. If one of them became valid, its expected error would be missing
	// and the type check would fail.
	expect(wrong).toBeTypeOf("function"); // the type check is the test
});
