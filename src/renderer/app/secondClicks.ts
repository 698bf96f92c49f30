const CONTROLS = "a, button, input, label, summary, [role^=menuitem], [role=option], [data-row]";
const nameOf = (control: Element | null) => control?.ariaLabel ?? control?.textContent;

/**
 * The second half of a double click is meant for what got the first: menus close and grow under the pointer, and whatever has
 * come there would be chosen unseen. Who clicks on empties a list, whose next row brings the same button there.
 */
export function keepSecondClicks(): void {
	let first: Element | null = null;
	const onClick = (event: MouseEvent) => {
		const found = event.target instanceof Element ? event.target.closest(CONTROLS) : null;
		const control = found instanceof HTMLLabelElement ? found.control : found; // which gets a click of its own
		if (event.detail === 1) first = control;
		// Keys and scripts have none: switches click a field of their own.
		else if (event.detail > 1 && control && control !== first) {
			if (event.detail > 2 && nameOf(control) === nameOf(first)) return;
			event.preventDefault();
			event.stopImmediatePropagation();
		}
	};
	addEventListener("click", onClick, true);
}
