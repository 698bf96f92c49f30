import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

/** Works in a window as somebody without a mouse does. The application may be another one after a new start. */
export function useKeyboard(app: () => TestApp, window: keyof HeldWindows = "controlPanelWindow") {
	const page = <T>(expression: string) => app().page<T>(window, expression);
	/** Until the window has the keyboard, another one would hear the keys. */
	const use = async (...words: string[]) => {
		await until(() => page("document.hasFocus()"), `the keyboard in ${window}`);
		await app().desktop.run("xdotool", ...words);
	};
	/** The page has heard these keys: they arrive in their order, so the last one says that all are there. */
	const walk = async (...keys: string[]) => {
		await page(`void Object.assign(window, {
			isHeard: false,
			onkeyup: ({ key }) => { window.isHeard ||= key === "Pause"; },
		})`);
		await use("key", "--delay", "5", ...keys, "Pause");
		await until(() => page("window.isHeard !== false"), `${keys.join()} in ${window}`); // or another page is there
	};
	const reach = async (name: string): Promise<void> => {
		const focused = `(({ id, ariaLabel, innerText }) =>
			[ariaLabel, innerText, document.querySelector(\`label[for="\${id}"]\`)?.innerText])(document.activeElement)`;
		for (let steps = 0; steps < 60; steps++) {
			if ((await page<(string | null)[]>(focused)).some((text) => text?.trim() === name)) return;
			await walk("Tab");
		}
		throw new Error(`The Tab key never reaches "${name}"`);
	};
	const press = (...keys: string[]) => use("key", "--delay", "40", ...keys);
	return {
		press,
		type: (text: string) => use("type", "--delay", "20", "--", text),
		walk,
		reach,
		choose: async (name: string) => {
			await reach(name);
			await press("space");
		},
		shows: (text: string) =>
			until(() => page(`document.body.innerText.includes(${JSON.stringify(text)})`), text),
	};
}

/** Presses whatever bears this name, once it can be pressed. What floats comes last, and is meant. */
export const clickOn = (page: (expression: string) => Promise<unknown>, name: string) =>
	until(
		() =>
			page(`(() => {
				const isIt = (one) => (one.ariaLabel ?? one.textContent) === ${JSON.stringify(name)};
				const found = [...document.querySelectorAll("button, [role=option], [role=radio], [role^=menuitem]")]
					.findLast((one) => isIt(one) && !one.matches(":disabled, [aria-disabled=true], [data-closed] *"));
				found?.click();
				return found !== undefined;
			})()`),
		name,
	);
