import { useEffect, useState } from "react";
import { shorten } from "#utils/lib/shorten.ts";

export const TIP_DELAY_MS = 400;
const MAX_CHARS = 300;
const NONE = { anchor: null, text: "" };

/** Whether the same words can be read there already. What covers a row has them beside itself. */
function isRead(anchor: Element, text: string): boolean {
	const place = anchor.textContent ? anchor : (anchor.parentElement ?? anchor);
	const same = [place, ...place.querySelectorAll("*")].filter(
		(one) => one instanceof HTMLElement && one.innerText === text && one.clientWidth > 0, // without what is hidden
	);
	const isCut = (element: Element) =>
		getComputedStyle(element).overflow !== "visible" &&
		(element.scrollWidth > element.clientWidth || element.scrollHeight > element.clientHeight);
	return same.length > 0 && !same.some(isCut);
}

const OPEN_MENU = "[aria-haspopup][aria-expanded=true]";
const findCutLine = (target: Element): HTMLElement | null => {
	const line = target.closest<HTMLElement>(".truncate");
	return line && line.scrollWidth > line.clientWidth ? line : null;
};

/**
 * The `title` where the pointer rests, or the keyboard. It is taken away meanwhile, or the browser would show it as well.
 * A line that is cut off needs none to be told whole.
 */
export function useTitleTip(): { anchor: Element | null; text: string } {
	const [tip, setTip] = useState<{ anchor: Element | null; text: string }>(NONE);
	useEffect(() => {
		let timer: ReturnType<typeof setTimeout> | undefined;
		let taken: { anchor: HTMLElement; title: string } | null = null;
		/** It says something else now. */
		const changes = new MutationObserver(([{ target } = { target: null }]) => {
			if (!taken?.anchor.title) return;
			leave();
			enter({ target });
		});
		const leave = () => {
			clearTimeout(timer);
			changes.disconnect();
			if (taken?.title && taken.anchor.title === "") taken.anchor.title = taken.title;
			taken = null;
			setTip(NONE);
		};
		const enter = ({ target }: Pick<Event, "target">) => {
			if (!(target instanceof Element) || taken?.anchor.contains(target)) return;
			if (taken) leave();
			const anchor = target.closest<HTMLElement>("[title]") ?? findCutLine(target);
			const text = anchor && (anchor.title || anchor.innerText);
			if (!text) return;
			taken = { anchor, title: anchor.title };
			if (taken.title) anchor.title = "";
			changes.observe(anchor, { attributeFilter: ["title"] });
			const show = () => {
				// It would lie over the menu that its button has opened
				if (!anchor.matches(OPEN_MENU)) setTip({ anchor, text: shorten(text, MAX_CHARS) });
			};
			if (!isRead(anchor, text)) timer = setTimeout(show, TIP_DELAY_MS);
		};
		const reach = (event: FocusEvent) => {
			if (event.target instanceof Element && event.target.matches("[title]:focus-visible")) enter(event);
		};
		const ends = ["pointerdown", "keydown", "wheel", "blur"];
		addEventListener("pointerover", enter);
		addEventListener("focusin", reach);
		document.documentElement.addEventListener("pointerleave", leave);
		for (const event of ends) addEventListener(event, leave, true);
		return () => {
			leave();
			removeEventListener("pointerover", enter);
			removeEventListener("focusin", reach);
			document.documentElement.removeEventListener("pointerleave", leave);
			for (const event of ends) removeEventListener(event, leave, true);
		};
	}, []);
	return tip;
}
