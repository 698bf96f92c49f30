// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { AttachmentChipRow } from "./AttachmentChipRow.tsx";
import { ScopeChips } from "./ScopeChips.tsx";

// Without this flag React warns about each use of `act`.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
/**
 * The callbacks do nothing, so the chip stays: what is tested is the move of the focus alone.
 */
const idle = { disabled: false, withCall: false, onDetachCall: () => {}, onClearScope: () => {} };

test.each([
	[
		"the note that was asked about",
		<ScopeChips key="1" {...idle} scope={{ kind: "note", noteId: 1, title: "Plan" }} />,
	],
	[
		"an attached note",
		<AttachmentChipRow
			key="2"
			disabled={false}
			attachments={[{ noteId: 1, title: "Plan", part: "note" }]}
			onChange={() => {}}
		/>,
	],
])("who takes off %s writes on", async (_case, chips) => {
	const place = document.createElement("div");
	// Replaces the page of the case before. The field is looked up in the whole document, and a
	// leftover one would be found first.
	document.body.replaceChildren(place);
	await act(async () =>
		createRoot(place).render(
			<>
				{chips}
				<input data-chat-input />
			</>,
		),
	);
	// The first button is the one that removes the chip.
	await act(async () => place.querySelector("button")?.click());
	expect(document.activeElement).toBe(place.querySelector("input"));
});
