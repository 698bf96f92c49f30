/*
 * Shows a tray icon in a real Xfce panel and judges it by the colour of single pixels on the
 * screen. The test goes through the icon's life in order: created without a panel, shown, changed,
 * clicked, lost along with panel and bus, shown again and destroyed. Each stage relies on the
 * state that the one before left behind. Programs need time to start and draw, so most checks poll
 * until the expected state appears.
 */
import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop, type TestDesktop } from "#testing/testDesktop.ts";
import type { ShellImage } from "#types/shell.ts";
import { SessionBus } from "./sessionBus.ts";
import { createTrayFactory } from "./trayFactory.ts";

/** A panel along the top of the screen with nothing but its tray. */
const PANEL = `<channel name="xfce4-panel" version="1.0">
	<property name="configver" type="int" value="2"/>
	<property name="panels" type="array"><value type="int" value="1"/>
		<property name="panel-1" type="empty">
			<property name="position" type="string" value="p=6;x=0;y=0"/>
			<property name="length" type="uint" value="100"/>
			<property name="size" type="uint" value="30"/>
			<property name="plugin-ids" type="array"><value type="int" value="1"/></property>
		</property>
	</property>
	<property name="plugins" type="empty"><property name="plugin-1" type="string" value="systray"/></property>
</channel>`;
/**
 * A point inside the icon: the panel is 30 pixels high, so 15 is its middle.
 */
const ICON = { x: 16, y: 15 };

let desktop: TestDesktop;
beforeAll(async () => {
	desktop = await startDesktop({ hasCompositor: false });
	const settings = join(desktop.env.HOME, ".config/xfce4/xfconf/xfce-perchannel-xml");
	mkdirSync(settings, { recursive: true });
	writeFileSync(join(settings, "xfce4-panel.xml"), PANEL);
});
afterAll(() => desktop.end());

const tool = (program: string, ...args: string[]) => execFileSync(program, args, { env: desktop.env });
/**
 * One plain colour, so that scaling 64 pixels down to the tray's sizes leaves the inner pixels as
 * they were.
 */
const image = (color: string): ShellImage => ({
	isEmpty: false,
	png: tool("convert", "-size", "64x64", `xc:${color}`, "png32:-"),
});
/**
 * Crops one pixel out of the whole screen and prints it as three raw bytes, so pure red reads
 * "ff0000".
 */
const pixel = ({ x, y }: { x: number; y: number }) =>
	tool("import", "-window", "root", "-crop", `1x1+${x}+${y}`, "-depth", "8", "rgb:-").toString("hex");
const untilPixel = (place: { x: number; y: number }, color: string) =>
	vi.waitFor(() => expect(pixel(place)).toBe(color), { interval: 100 });

test("a panel shows icon and menu, also one that starts later or again, and after the bus came back", async () => {
	const address = `unix:path=${desktop.env.HOME}/bus`; // one that can be stopped
	desktop.env.DBUS_SESSION_BUS_ADDRESS = address;
	const startBus = () => desktop.start("dbus-daemon", "--session", "--nofork", `--address=${address}`);
	const firstBus = startBus();
	const bus = new SessionBus(address, silentLog);
	// The daemon may not be listening yet. `connect` completes even then, and the retry of
	// `SessionBus` joins it later.
	await bus.connect();
	const factory = createTrayFactory({
		platform: "linux",
		bus,
		log: silentLog,
		id: "corvalen",
		title: "Corvalen",
	});
	const untilAvailable = (isThere: boolean) => vi.waitFor(() => expect(factory.isAvailable()).toBe(isThere));
	const tray = await factory.create(image("red"));
	const clicked: string[] = [];
	const click = (name: string) => () => void clicked.push(name);
	tray.on("click", click("icon"));
	// This menu is replaced at once. If its item could still be reached, "old" would turn up in
	// `clicked`.
	tray.setMenu([{ label: "Old", click: click("old") }]);
	tray.setMenu([
		{ label: "Off", isEnabled: false, click: click("off") },
		{ type: "separator" },
		{ label: "Notes", submenu: [{ label: "Today", type: "radio", isChecked: true, click: click("today") }] },
	]);
	// Without a panel there is no host to draw the icon, although it has been created.
	expect(factory.isAvailable()).toBe(false);

	const panel = desktop.start("xfce4-panel", "--disable-wm-check");
	await untilPixel(ICON, "ff0000");
	await untilAvailable(true);
	// The panel has already read the first picture, so the new colour appears only if it is told
	// of the change.
	tray.setImage(image("lime"));
	await untilPixel(ICON, "00ff00");

	tool("xdotool", "mousemove", `${ICON.x}`, `${ICON.y}`, "click", "1");
	await vi.waitFor(() => expect(clicked).toEqual(["icon"]));
	tool("xdotool", "click", "3");
	await untilPixel({ x: 55, y: 36 }, "ffffff");
	// "Notes" is the last entry, which Up reaches first, and Right opens its submenu. The keys are
	// sent again at each try, until the pixel in the submenu has the colour of a highlighted
	// entry.
	await vi.waitFor(() => {
		tool("xdotool", "key", "Up", "Right"); // the menu is seen before it has the keyboard
		expect(["000000", "ffffff"]).not.toContain(pixel({ x: 225, y: 73 })); // chosen
	});
	tool("xdotool", "key", "Return");
	// The exact list also shows that neither the disabled item nor the replaced menu was
	// triggered.
	await vi.waitFor(() => expect(clicked).toEqual(["icon", "today"]));

	panel.kill();
	await untilAvailable(false);
	firstBus.kill();
	// The second daemon uses the same address, so the first must have let go of it.
	await once(firstBus, "exit");
	startBus();
	desktop.start("xfce4-panel", "--disable-wm-check");
	// Green rather than red: the icon kept its latest picture across the new connection and was
	// registered again without help from the test.
	await untilPixel(ICON, "00ff00");
	await untilAvailable(true);

	tray.destroy();
	await vi.waitFor(() => expect(pixel(ICON)).not.toBe("00ff00"));
	bus.close();
});
