// @vitest-environment happy-dom
import "#renderer/app/i18n.ts";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { Select } from "./Select.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// What keys and pointer do to it is tried in a browser, with the other parts.
test.each([3, 13])("a value that isn't among %i options is shown as it is", (count) => {
	const options = Array.from({ length: count }, (_, index) => ({ value: `v${index}`, label: `L${index}` }));
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	act(() => root.render(<Select value="tlh" onChange={() => {}} options={options} unknownFlag="?" />));
	expect(place.querySelector("button")?.textContent).toBe("?tlh");
	act(() => root.unmount());
});
