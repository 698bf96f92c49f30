// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { panel } from "#renderer/windows/panelStore.ts";
import { ChatComposer } from "./ChatComposer.tsx";

// React expects this flag wherever `act` is used and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("what is typed while the chat is still being loaded stands in its question", async () => {
	panel.show("chat");
	// `panel.show` must have moved the focus to a text area that collects the typing; the value
	// set here stands for the typed words.
	(document.activeElement as HTMLTextAreaElement).value = "What about";
	const place = document.createElement("div");
	document.body.append(place);
	const idle = { onTextSubmit: () => {}, onCancel: () => {}, onAttachmentsChange: () => {} };
	// The awaited `act` runs the effects, in which the composer takes over the words and the
	// focus.
	await act(async () =>
		createRoot(place).render(<ChatComposer {...idle} agentState="idle" leading={null} attachments={[]} />),
	);
	expect(document.activeElement).toMatchObject({ tagName: "INPUT", value: "What about" });
});
