/*
 * Tries the X11 desktop out against a running X server, with command line tools in the part of the
 * user and of other programs. One machine and one desktop serve all tests in turn, so each has to
 * put back the layout, locks and shortcuts that later ones rely on. Where a second party is
 * needed, a test opens a connection of its own. Effects arrive through other processes and events,
 * which is why most results are polled with `until` before they are compared.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Desktop } from "#shell/desktop/desktop.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { startClipboardManager, startWindow, startX11, strictLog } from "#testing/testX11.ts";
import { openTextWindow } from "#testing/textWindow.ts";
import { EventMask, XConnection } from "./connection.ts";
import { createX11Desktop } from "./createX11Desktop.ts";

let machine: TestDesktop;
let desktop: Desktop;
beforeAll(async () => {
	machine = await startDesktop({ hasCompositor: false });
	desktop = await startX11(machine);
});
afterAll(async () => {
	await desktop.close();
	await machine.end();
});

test("a shortcut reports one press, however long it is held and whatever is locked", async () => {
	const { shortcuts } = desktop;
	let presses = 0;
	expect(
		await shortcuts.register("Control+Shift+Space", () => {
			presses++;
		}),
	).toBe(true);
	await machine.run("xdotool", "keydown", "ctrl", "keydown", "shift", "keydown", "space", "sleep", "0.9");
	await until(() => presses > 0);
	expect(presses).toBe(1); // the server has repeated the key several times by now
	await machine.run("xdotool", "keyup", "shift", "keyup", "ctrl", "keyup", "space");
	await machine.run("xdotool", "key", "Num_Lock", "key", "Caps_Lock");
	// Tried repeatedly: until the release of the last press has been noticed by asking for the
	// key's state, a new press passes for a repetition.
	await until(async () => {
		await machine.run("xdotool", "key", "ctrl+shift+space");
		return presses > 1;
	}, "a press with locked keys");
	// The same keys once more switch both locks off for the tests that follow.
	await machine.run("xdotool", "key", "Num_Lock", "key", "Caps_Lock");
	await shortcuts.unregisterAll();
});

test("what is typed while a shortcut is still held down reaches the window in front", async () => {
	const presses: number[] = [];
	await desktop.shortcuts.register("F8", () => void presses.push(performance.now()));
	const window = await openTextWindow(machine, "Typing on");
	// The first word is typed soon after the press, the second when a key that repeats would have
	// taken the keyboard again.
	for (const [word, heldFor] of Object.entries({ "one ": "0.05", "two ": "1" })) {
		await machine.run("xdotool", "keydown", "F8", "sleep", heldFor, "type", word);
		await machine.run("xdotool", "keyup", "F8", "sleep", "0.1");
	}
	await until(() => window.read() === "one two ", "all that was typed");
	// One press for each word: the long hold must not add any.
	expect(presses).toHaveLength(2);
	window.close();
	await desktop.shortcuts.unregisterAll();
});

test("a keyboard that is plugged in later doesn't repeat a shortcut either", async () => {
	let presses = 0;
	await desktop.shortcuts.register("F8", () => {
		presses++;
	});
	// Held long enough for a repetition, then given a moment in which the release can be noticed.
	const hold = () => machine.run("xdotool", "keydown", "F8", "sleep", "0.9", "keyup", "F8", "sleep", "0.1");
	await machine.run("setxkbmap", "us"); // another keyboard says the same
	// Registering a key without modifiers switches its repetition off at the server; this switches
	// one key's on again, as a new keyboard would.
	await machine.run("xset", "r", "74");
	await hold();
	await machine.run("setxkbmap", "us");
	await hold();
	await hold();
	await until(() => presses >= 3, "three presses");
	// One for each hold. A fourth would be a repetition that was taken for a press.
	expect(presses).toBe(3);
	await desktop.shortcuts.unregisterAll();
});

test("a press counts though the whole process stood still since the one before", async () => {
	let presses = 0;
	await desktop.shortcuts.register("F8", () => {
		// The synchronous call blocks the event loop inside the handler, so the second press is
		// already waiting when the first is done with. No timer or query could have noticed the
		// release in between.
		if (++presses === 1) execFileSync("sh", ["-c", "sleep 0.2; xdotool key F8"], { env: machine.env });
	});
	await machine.run("xdotool", "key", "F8");
	await until(() => presses === 2, "the second press");
	await desktop.shortcuts.unregisterAll();
});

test("a key belongs to one holder, and is free again once it is let go", async () => {
	const { shortcuts } = desktop;
	const other = await startX11(machine);
	expect(await shortcuts.register("Shift+Escape", () => {})).toBe(true);
	// Another spelling of the same key, refused from our own list without asking the server.
	expect(await shortcuts.register("Shift+Esc", () => {})).toBe(false);
	// A different connection knows nothing of that list; here the server refuses the grab.
	expect(await other.shortcuts.register("Shift+Escape", () => {})).toBe(false);
	expect(other.shortcuts.isRegistered("Shift+Escape")).toBe(false);
	// Waits for an answer from the server, so the other connection can have the key right after
	// it.
	await shortcuts.unregister("Shift+Esc");
	expect(shortcuts.isRegistered("Shift+Escape")).toBe(false);
	expect(await other.shortcuts.register("Shift+Escape", () => {})).toBe(true);
	await other.close();
	// The server frees the keys of a closed connection in its own time, hence the repeated
	// attempts.
	await until(() => shortcuts.register("Shift+Escape", () => {}));
	// Modifiers alone are a mistake of the caller and throw, whereas a key that is taken gives
	// false.
	await expect(shortcuts.register("Control+Shift", () => {})).rejects.toThrow("names no key");
});

test("two shortcuts that a layout exchanges both go on", async () => {
	const heard: string[] = [];
	for (const key of ["Y", "Z"])
		await desktop.shortcuts.register(`Ctrl+Alt+${key}`, () => void heard.push(key));
	// The German layout has Y and Z in each other's place, so each shortcut must take over the key
	// that the other gives up. Going back to `us` tries the same in reverse and restores the
	// layout for later tests.
	for (const layout of ["de", "us"]) {
		await machine.run("setxkbmap", layout);
		for (const key of ["Y", "Z"]) {
			heard.length = 0;
			await until(async () => {
				await machine.run("xdotool", "key", `ctrl+alt+${key.toLowerCase()}`);
				// The last one heard counts, because tries made before the new layout was read may
				// have set off the other shortcut.
				return heard.at(-1) === key;
			}, `${key} of the layout ${layout}`);
		}
	}
	await desktop.shortcuts.unregisterAll();
});

// The number is the key code that xdotool presses, since the key yields a dead symbol instead of
// the sign itself.
test.each([
	["de", "^", 49],
	["de", "´", 21],
	["es", "`", 34],
])("on a keyboard %s, %s waits for a letter, and can be a shortcut", async (layout, sign, keycode) => {
	await machine.run("setxkbmap", layout);
	let presses = 0;
	const count = () => {
		presses++;
	};
	// The new layout is read in the background, so registering is repeated until it is granted.
	await until(() => desktop.shortcuts.register(`Control+${sign}`, count));
	await until(async () => {
		await machine.run("xdotool", "key", `ctrl+${keycode}`);
		return presses > 0;
	});
	await desktop.shortcuts.unregisterAll();
	await machine.run("setxkbmap", "us");
});

test("what we write is fetched by others in each of its forms, until somebody else writes", async () => {
	const { clipboard } = desktop;
	// A program of its own does the fetching, so the content really passes through the server.
	const paste = (target: string) =>
		machine.run("xclip", "-selection", "clipboard", "-target", target, "-out");
	const image = Buffer.alloc(3_000_000, "0123456789"); // goes over in pieces
	const written = await clipboard.write([
		{ type: "text/plain;charset=utf-8", bytes: Buffer.from("Grüße €") },
		{ type: "text/html", bytes: Buffer.from("<b>Grüße</b>") },
		{ type: "image/png", bytes: image },
	]);
	expect((await paste("TARGETS")).split("\n")).toEqual(expect.arrayContaining(["UTF8_STRING", "text/html"]));
	expect(await written.fetched(0)).toBe(false); // looking at the list is not fetching
	expect(await paste("UTF8_STRING")).toBe("Grüße €");
	expect(await written.fetched(5000)).toBe(true);
	expect(await paste("text/html")).toBe("<b>Grüße</b>");
	const sum = "xclip -selection clipboard -target image/png -out | md5sum";
	// Compared by a checksum made in the shell, so that the binary data needn't come back as text.
	expect(await machine.run("sh", "-c", sum)).toContain(createHash("md5").update(image).digest("hex"));

	machine.start("sh", "-c", "printf 'from elsewhere' | xclip -selection clipboard -in -quiet");
	// That the selection has a new owner is learned a little later; reading before that could
	// still find our own text.
	await until(async () => !(await written.isStillHeld()));
	expect(await clipboard.readText()).toBe("from elsewhere");
});

// The second column lists what is fetched, in order. The third is the least time in ms after which
// the fetch is confirmed, or null if it isn't within the limit.
test.each([
	["a text field has it", "text/plain;charset=utf-8 TARGETS", 0],
	["a browser has only looked", "UTF8_STRING TARGETS", null],
	["its page has it a moment later", "UTF8_STRING TARGETS UTF8_STRING", 600],
])("who fetches a text and asks what there is: %s", async (_case, names, afterMs) => {
	const written = await desktop.clipboard.writeText("said");
	const startedAt = performance.now();
	// `catch` lets the loop go on when a target can't be had, and `exit` ends wish, which would
	// otherwise keep its window open.
	const fetching = `foreach type {${names}} {catch {selection get -selection CLIPBOARD -type $type}}; exit`;
	await machine.run("sh", "-c", `echo '${fetching}' | wish`);
	expect(await written.fetched(1000)).toBe(afterMs !== null);
	// For null the whole limit must have passed, as `null ?? 1000` is 1000; a 0 stays 0 and asks
	// only for some time at all.
	expect(performance.now() - startedAt).toBeGreaterThan(afterMs ?? 1000);
});

test("another program's content is read within the limits, large content too", async () => {
	const { clipboard } = desktop;
	const file = join(machine.env.HOME, "picture");
	const picture = Buffer.alloc(2_000_000, "abcdefg");
	writeFileSync(file, picture);
	machine.start("xclip", "-selection", "primary", "-target", "image/png", "-in", "-quiet", file);
	// xclip needs a moment to take the selection, and until then the list is empty.
	await until(async () => (await clipboard.read({ selection: "primary" })).length > 0);
	const [format] = await clipboard.read({ selection: "primary" });
	expect(format?.type).toBe("image/png");
	expect(picture.equals(format?.bytes ?? Buffer.alloc(0))).toBe(true);
	// The picture has twice the permitted bytes and is left out as a whole, not cut off.
	expect(await clipboard.read({ selection: "primary", maxBytes: 1_000_000 })).toEqual([]);
});

test("a clipboard manager keeps what we hold when we close", async () => {
	const manager = await startClipboardManager(machine);
	const leaving = await startX11(machine);
	const written = await leaving.clipboard.writeText("kept");
	await leaving.close();
	expect(await written.isStillHeld()).toBe(false);
	// Read through the other connection, after the one that wrote the text has closed: only the
	// manager can still have it.
	expect(await desktop.clipboard.readText()).toBe("kept");
	manager.close();
});

test("displays follow the system, and the active window and held keys are known", async () => {
	const { input, screen } = desktop;
	const whole = { x: 0, y: 0, width: 1600, height: 1000 };
	expect(screen.displays()).toMatchObject([{ bounds: whole, workArea: whole, isPrimary: true }]);
	startWindow(machine, "panel");
	// The four numbers are left, right, top and bottom, so 40 pixels at the top are reserved and
	// the work area starts at y = 40.
	const strut = ["-f", "_NET_WM_STRUT", "32c", "-set", "_NET_WM_STRUT", "0, 0, 40, 0"];
	await until(async () => (await input.activeWindow())?.title === "panel");
	await machine.run("xprop", "-name", "panel", ...strut);
	await until(() => screen.primary().workArea.y === 40);
	const ownArea = "0, 60, 1600, 940"; // from a window manager that tells each display's
	await machine.run("xprop", "-root", "-f", "_GTK_WORKAREAS_D0", "32c", "-set", "_GTK_WORKAREAS_D0", ownArea);
	await until(() => screen.primary().workArea.y === 60);
	// Without the display's own area the common one counts again, with the panel's 40 pixels.
	await machine.run("xprop", "-root", "-remove", "_GTK_WORKAREAS_D0");
	await machine.run("xrandr", "--newmode", "small", ..."0 1200 0 0 1200 800 0 0 800".split(" "));
	await machine.run("xrandr", "--addmode", "screen", "small");
	await machine.run("xrandr", "--output", "screen", "--mode", "small");
	// The new height of 800 less the panel's 40. Waiting for it shows that bounds and work area
	// have both been read anew.
	await until(() => screen.primary().workArea.height === 760);
	expect(screen.nearest({ x: 5000, y: 5000 }).bounds).toEqual({ ...whole, width: 1200, height: 800 });

	startWindow(machine, "first");
	await until(async () => (await input.activeWindow())?.title === "first");
	const first = await input.activeWindow();
	startWindow(machine, "second");
	await until(async () => (await input.activeWindow())?.title === "second");
	expect(await input.activate(first?.id ?? 0)).toBe(true);
	expect(await input.activeWindow()).toEqual(first);
	// An id that belongs to no window is answered with false and doesn't throw.
	expect(await input.activate(0x7fffff)).toBe(false);

	const held = ["ctrl", "super", "ISO_Level3_Shift"];
	await machine.run("xdotool", ...held.flatMap((key) => ["keydown", key]));
	expect(await input.heldModifiers()).toEqual(["Control", "Super", "AltGr"]);
	// Let go again, as keys left down would change what later tests press.
	await machine.run("xdotool", ...held.flatMap((key) => ["keyup", key]));
	expect(await input.heldModifiers()).toEqual([]);
});

test("a window asks for the keyboard with the server's time, else it stays where the mouse is on some desktops", async () => {
	// Listens on the root window as a window manager does, since requests to activate a window are
	// sent there.
	const manager = await XConnection.open({ display: machine.env.DISPLAY, log: strictLog, onLost() {} });
	manager.select(manager.root, EventMask.substructure);
	const requests: number[][] = [];
	manager.onEvent((event) => {
		if (event.name === "ClientMessage" && event.message_type === manager.atom("_NET_ACTIVE_WINDOW"))
			requests.push(event.data);
	});
	// The server handles the requests of a connection in order, so this answer proves that the
	// selection of events before it is in force.
	await manager.readTitle(manager.root); // it listens by now
	startWindow(machine, "asking");
	const window = await until(async () => {
		const active = await desktop.input.activeWindow();
		return active?.title === "asking" && active;
	});
	await desktop.input.activate(window.id);
	// The first number says that the request comes from a direct user action, the second is the
	// time. With a time of 0 a window manager may take it for outdated.
	expect(await until(() => requests[0])).toEqual([2, expect.toSatisfy((time) => time > 0), 0, 0, 0]);
	manager.close();
});

test("when the connection is lost it is said once, and nothing hangs or throws afterwards", async () => {
	const complaints: string[] = [];
	const error = (message: string) => void complaints.push(message);
	let losses = 0;
	// A connection of its own, so that losing it leaves the shared desktop usable.
	const lost = await createX11Desktop({
		display: machine.env.DISPLAY,
		log: { ...strictLog, error },
		onLost: () => losses++,
	});
	const window = await lost.nativeWindows?.createPainted({ x: 0, y: 0, width: 10, height: 10 });
	// xkill has the server cut off the client that owns the window, which ends the whole
	// connection.
	await machine.run("xkill", "-id", String(window?.id));
	await until(() => losses === 1);
	// Calls without a result must pass quietly on a lost connection; those that promise an answer,
	// below, must reject and not wait forever.
	window?.show();
	window?.destroy();
	await expect(lost.clipboard.readText()).rejects.toThrow("has ended");
	await expect(lost.shortcuts.register("F9", () => {})).rejects.toThrow("has ended");
	expect(lost.screen.cursor()).toEqual(expect.objectContaining({ x: expect.any(Number) }));
	await lost.close();
	// Checked last, so that the calls above and `close` are shown to add neither a second loss nor
	// another complaint.
	expect([losses, complaints]).toEqual([1, ["The X server is gone"]]);
});
