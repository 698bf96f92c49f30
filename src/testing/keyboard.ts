import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

/** Works in a window as somebody without a mouse does. The application may be another one after a new start. */
export function useKeyboard(app: () => TestApp, window: keyof HeldWindows) {
	const page = <T>(expression: string) => app().page<T>(window, expression);
	const press = (...keys: string[]) => app().desktop.run("xdotool", "key", "--delay", "5", ...keys);
	const reach = async (name: string): Promise<void> => {
		const focused = `(({ id, ariaLabel, innerText }) =>
			[ariaLabel, innerText, document.querySelector(\`label[for="\${id}"]\`)?.innerText])(document.activeElement)`;
		for (let steps = 0; steps < 60; steps++) {
			if ((await page<(string | null)[]>(focused)).some((text) => text?.trim() === name)) return;
			await press("Tab");
		}
		throw new Error(`The Tab key never reaches "${name}"`);
	};
	return {
		press,
		reach,
		type: (text: string) => app().desktop.run("xdotool", "type", "--delay", "5", text),
		choose: async (name: string) => {
			await reach(name);
			await press("space");
		},
		shows: (text: string) =>
			until(() => page(`document.body.innerText.includes(${JSON.stringify(text)})`), text),
	};
}
