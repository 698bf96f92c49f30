const CONTROLS = "a, button, input, label, summary, [role^=menuitem], [role=option], [data-row]";

/**
 * The second half of a double click is meant for what got the first: menus close and grow under the pointer, and whatever has
 * come there would be chosen unseen.
 */
export function keepSecondClicks(): void {
	let first: Element | null = null;
	const hear = (event: MouseEvent) => {
		const control = event.target instanceof Element ? event.target.closest(CONTROLS) : null;
		if (event.detail < 2) first = control;
		else if (control && control !== first) {
			event.preventDefault();
			event.stopImmediatePropagation();
		}
	};
	addEventListener("click", hear, true);
}
