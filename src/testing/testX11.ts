/*
 * Gives tests the parts they need on an X display: a small client with one titled window, the
 * shell's own X11 desktop, and a clipboard manager. The latter two take the display from the
 * machine's DISPLAY and log through strictLog, which throws, so that a warning turns into an
 * error.
 */
import type { Desktop } from "#shell/desktop/desktop.ts";
import { X11Clipboard } from "#shell/desktop/x11/clipboard.ts";
import { XConnection } from "#shell/desktop/x11/connection.ts";
import { createX11Desktop, type X11DesktopOptions } from "#shell/desktop/x11/createX11Desktop.ts";
import { answerRequest, type SelectionRequest } from "#shell/desktop/x11/ownedSelection.ts";
import type { Log } from "#utils/lib/log.ts";
import type { TestDesktop } from "./testDesktop.ts";

type Machine = { env: Pick<TestDesktop["env"], "DISPLAY"> };

/** A window that is shown a moment after its creation, as the browser does it. */
const WINDOW_PROGRAM = `
	require("x11").createClient((error, { client, screen: [{ root, white_pixel }] }) => {
		const window = client.AllocID();
		const look = { backgroundPixel: white_pixel, eventMask: 4 };
		client.CreateWindow(window, root, 0, 0, 200, 150, 0, 0, 0, 0, look);
		client.ChangeProperty(0, window, client.atoms.WM_NAME, client.atoms.STRING, 8, process.argv[1]);
		setTimeout(() => client.MapWindow(window), 40);
	});
`;
/**
 * Answers the process id, by which a test can tell whose window it is, or 0 when the process has
 * none.
 */
export const startWindow = (machine: TestDesktop, title: string): number =>
	machine.start(process.execPath, "-e", WINDOW_PROGRAM, title).pid ?? 0;

const fail = (message: string, meta?: unknown) => {
	throw new Error(`${message}: ${JSON.stringify(meta)}`);
};
/** Whatever is complained of fails the test run. */
export const strictLog: Log = { trace() {}, debug() {}, info() {}, warn: fail, error: fail };

export function startX11(
	machine: Machine,
	{ onLost = () => {}, readIcon }: Partial<X11DesktopOptions> = {},
): Promise<Desktop> {
	return createX11Desktop({ display: machine.env.DISPLAY, log: strictLog, onLost, readIcon });
}

/** A clipboard manager as small as can be: asked to save, it fetches all and becomes the owner. */
export async function startClipboardManager(machine: Machine): Promise<XConnection> {
	const connection = await XConnection.open({
		display: machine.env.DISPLAY,
		log: strictLog,
		onLost: () => {},
	});
	const { x, root } = connection;
	const store = new X11Clipboard(connection);
	const window = x.AllocID();
	// It is never mapped: X ties a selection to a window, and this one exists only to be that
	// owner.
	x.CreateWindow(window, root, 0, 0, 1, 1, 0, 0, 0, 0, {});
	x.SetSelectionOwner(window, connection.atom("CLIPBOARD_MANAGER"), 0);
	// The answer must come last. The program that asks may quit as soon as it has it, and by then
	// the contents have to be fetched and taken over.
	const save = async (request: SelectionRequest) => {
		await store.write(await store.read());
		answerRequest(connection, request, request.property);
	};
	connection.onEvent((event) => {
		if (event.name === "SelectionRequest" && event.owner === window) void save(event);
	});
	return connection;
}
