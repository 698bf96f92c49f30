import { type Grip, RESIZABLE_EVENT, SHELL_CHANNELS } from "#utils/ipc/wire.ts";
import type { PageTransport } from "./pageTransport.ts";

/** How close to an edge the pointer pulls at it. */
const EDGE_PIXELS = 5;
const CURSORS: Record<Exclude<Grip, "whole">, string> = {
	n: "ns-resize",
	s: "ns-resize",
	e: "ew-resize",
	w: "ew-resize",
	ne: "nesw-resize",
	sw: "nesw-resize",
	nw: "nwse-resize",
	se: "nwse-resize",
};

/** A frameless window is moved by its page's drag regions and resized by its edges. */
export function dragWindow(transport: PageTransport): void {
	const grips = makeGrips(transport);
	transport.subscribe(RESIZABLE_EVENT, (isResizable) => {
		if (isResizable) document.documentElement.append(grips);
		else grips.remove();
	});
	addEventListener(
		"mousedown",
		(event) => {
			if (event.button !== 0 || !isDragRegion(event.target)) return;
			event.preventDefault(); // no text selection
			event.stopImmediatePropagation();
			if (event.detail === 2) transport.send(SHELL_CHANNELS.toggleMaximized, []);
			else transport.send(SHELL_CHANNELS.drag, ["whole", event.screenX, event.screenY]);
		},
		true,
	);
	// Heard also outside the window, since the button was pressed inside.
	addEventListener("mouseup", () => transport.send(SHELL_CHANNELS.dragEnd, []), true);
}

/** The nearest element that says anything decides: buttons in a title bar are no handle. */
function isDragRegion(target: EventTarget | null): boolean {
	for (let node = target; node instanceof Element; node = node.parentElement) {
		const region = getComputedStyle(node).getPropertyValue("-webkit-app-region");
		if (region === "drag") return true;
		if (region === "no-drag") return false;
	}
	return false;
}

function makeGrips(transport: PageTransport): HTMLElement {
	const grips = document.createElement("div");
	grips.setAttribute("aria-hidden", "true");
	for (const [edge, cursor] of Object.entries(CURSORS)) {
		const grip = document.createElement("div");
		const isCorner = edge.length === 2;
		const side = (name: string) => (edge.includes(name) ? "0" : isCorner ? "auto" : `${EDGE_PIXELS}px`);
		Object.assign(grip.style, {
			position: "fixed",
			zIndex: "2147483647",
			cursor,
			top: edge === "s" ? "auto" : side("n"),
			bottom: edge === "n" ? "auto" : side("s"),
			left: edge === "e" ? "auto" : side("w"),
			right: edge === "w" ? "auto" : side("e"),
			width: isCorner || edge === "e" || edge === "w" ? `${EDGE_PIXELS}px` : "auto",
			height: isCorner || edge === "n" || edge === "s" ? `${EDGE_PIXELS}px` : "auto",
		});
		grip.style.setProperty("-webkit-app-region", "no-drag");
		grip.addEventListener("pointerdown", (event) => {
			grip.setPointerCapture(event.pointerId);
			transport.send(SHELL_CHANNELS.drag, [edge, event.screenX, event.screenY]);
		});
		grips.append(grip);
	}
	return grips;
}
