// @vitest-environment happy-dom
import { act, StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { MenuNameField } from "./MenuFields.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a name stays when the menu around its field closes", async () => {
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const onLeave = vi.fn<(name: string) => void>();
	await act(async () =>
		root.render(
			<StrictMode>
				<MenuNameField label="Name" initial=" Garden " onDone={() => {}} onLeave={onLeave} />
			</StrictMode>,
		),
	);
	// StrictMode has by now run the field's effect, its cleanup and the effect again. The input
	// was still in the document during that cleanup, so it must not count as leaving.
	expect(onLeave).not.toHaveBeenCalled();
	await act(async () => root.unmount());
	// One call with the trimmed text, made while the tree is taken down.
	expect(onLeave.mock.calls).toEqual([["Garden"]]);
});
