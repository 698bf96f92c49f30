// @vitest-environment happy-dom

import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { i18n } from "#renderer/app/i18n.ts";
import { LanguageSelector } from "./LanguageSelector.tsx";

// React warns about `act` unless this flag is set.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// The flag and the name are read as one text, because `textContent` joins them. "zh-CN" is looked
// up as "zh-Hans", so German names the script, "Vereinfacht", and not a country.
test.each([
	["de", "zh-CN", "🇨🇳Chinesisch (Vereinfacht)"],
	["es", "de", "🇩🇪Alemán"],
	["en", "en-US", "🇺🇸English (US)"],
])("in %s a spoken language has its name there", async (language, value, name) => {
	await i18n.changeLanguage(language);
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	act(() => root.render(<LanguageSelector value={value} onChange={() => {}} />));
	expect(place.querySelector("button")?.textContent).toBe(name);
	act(() => root.unmount());
});
