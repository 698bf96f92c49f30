import { SHELL_CHANNELS } from "#utils/ipc/wire.ts";
import { isBrowserShortcut } from "./browserShortcuts.ts";
import type { PageTransport } from "./pageTransport.ts";

type Send = (channel: string, ...args: unknown[]) => void;

/** Keeps the page from showing that a browser draws it. */
export function guardPage(transport: PageTransport): void {
	const send: Send = (channel, ...args) => transport.send(channel, args);
	guardKeys(send);
	watchMenuKey(send);
	guardLinks(send);
	guardClosing();
	addEventListener("contextmenu", preventUnseen, true);
}

/** Keeps the browser out, while the page sees an event that nobody has touched. Answers whether the page took it. */
function preventUnseen(event: Event): () => boolean {
	event.preventDefault();
	let isTaken = false;
	Object.defineProperties(event, {
		defaultPrevented: { get: () => isTaken },
		preventDefault: { value: () => (isTaken = true) },
	});
	return () => isTaken;
}

function guardKeys(send: Send): void {
	addEventListener(
		"keydown",
		(event) => {
			if (!event.isTrusted) return;
			const isTaken = isBrowserShortcut(event) ? preventUnseen(event) : () => event.defaultPrevented;
			const { key, code, ctrlKey, altKey, shiftKey, metaKey } = event;
			if (!ctrlKey && !altKey && !metaKey && !/^F\d+$/.test(key)) return;
			// After the page's own listeners: what they leave over may be a key of the application menu.
			setTimeout(() => {
				if (!isTaken()) send(SHELL_CHANNELS.key, { key, code, ctrlKey, altKey, shiftKey, metaKey });
			});
		},
		true,
	);
}

/** Alt, pressed and released alone, opens the application menu. */
function watchMenuKey(send: Send): void {
	let pressedAt: number | null = null;
	const forget = () => {
		pressedAt = null;
	};
	for (const event of ["pointerdown", "wheel", "blur"]) addEventListener(event, forget, true);
	addEventListener(
		"keydown",
		({ code, repeat, ctrlKey, shiftKey, metaKey }) => {
			if (repeat) return;
			const isAlone = code === "AltLeft" && !ctrlKey && !shiftKey && !metaKey;
			pressedAt = isAlone ? performance.now() : null;
		},
		true,
	);
	addEventListener(
		"keyup",
		(event) => {
			if (pressedAt === null) return;
			const heldMs = performance.now() - pressedAt;
			forget();
			// A control that records keys takes this one, too.
			setTimeout(() => !event.defaultPrevented && send(SHELL_CHANNELS.menuKey, heldMs));
		},
		true,
	);
}

function guardLinks(send: Send): void {
	const openWindow = (url: string | URL = "") => {
		send(SHELL_CHANNELS.openWindow, new URL(url, location.href).href);
		return null;
	};
	Object.defineProperty(window, "open", { value: openWindow });
	const follow = (event: MouseEvent) => {
		const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href);
		if (event.defaultPrevented || !(link instanceof HTMLAnchorElement)) return;
		const isElsewhere = (link.target && link.target !== "_self") || event.ctrlKey || event.shiftKey;
		const isWeb = /^(https?|blob|data):/.test(link.href);
		if (isWeb && !isElsewhere && event.button === 0) return;
		event.preventDefault();
		if (isWeb) openWindow(link.href);
		else send(SHELL_CHANNELS.leave, link.href);
	};
	addEventListener("click", follow);
	addEventListener("auxclick", (event) => {
		if (event.button === 1) follow(event);
	});
}

interface NavigateEvent extends Event {
	destination: { sameDocument: boolean };
}

/** The window manager's close button ends here: the main process decides what becomes of the window. */
function guardClosing(): void {
	let isNavigating = false;
	const { navigation } = window as unknown as { navigation: EventTarget };
	navigation.addEventListener("navigate", (event) => {
		if ((event as NavigateEvent).destination.sameDocument) return;
		isNavigating = true;
		setTimeout(() => {
			isNavigating = false;
		});
	});
	addEventListener("beforeunload", (event) => {
		if (!isNavigating) event.preventDefault();
	});
}
