// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { panel } from "./panelStore.ts";

test("who leaves the search before its field has come writes on where the caret was", () => {
	const text = document.createElement("textarea");
	document.body.append(text);
	text.focus();
	// The second round shows that leaving puts everything back. No search field exists here, so
	// Escape goes to whatever took the focus from the textarea.
	for (const _time of ["first", "again"]) {
		panel.openSearch();
		expect(document.activeElement).not.toBe(text);
		document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
		expect(document.activeElement).toBe(text);
	}
});
