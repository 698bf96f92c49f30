/*
 * Runs the portal chooser on a session bus where the test itself plays the portal. The first
 * request finds nobody under the portal's name and must reject. Then the name is taken, and the
 * following requests use up the prepared answers one by one.
 */
import { Message, sessionBus, Variant } from "@jellybrick/dbus-next";
import { expect, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop } from "#testing/testDesktop.ts";
import { type FileRequest, portalChooser } from "./fileChoosers.ts";
import { SessionBus } from "./sessionBus.ts";

test("the desktop portal's dialog answers a path, a cancellation or a failure", async () => {
	const desktop = await startDesktop({ hasCompositor: false });
	const address = desktop.env.DBUS_SESSION_BUS_ADDRESS ?? "";
	const bus = new SessionBus(address, silentLog);
	await bus.connect();
	const choose = portalChooser(bus);
	const request: FileRequest = { kind: "save", title: "Save", path: "/home/ü/My notes.md", filters: [] };
	await expect(choose(request)).rejects.toThrow("org.freedesktop.portal.Desktop");

	/** Speaks like the portal: the call answers a handle, the choice comes as a signal to the caller alone. */
	const portal = sessionBus({ busAddress: address });
	// Code 0 brings a percent-encoded file address, 1 means cancelled, and 2 must reject.
	const choices: [number, Record<string, Variant>][] = [
		[0, { uris: new Variant("as", ["file:///home/%C3%BC/My%20notes.md"]) }],
		[1, {}],
		[2, {}],
	];
	const asked: unknown[] = [];
	portal.addMethodHandler((message) => {
		if (message.interface !== "org.freedesktop.portal.FileChooser") return false;
		const [, title, options] = message.body as [string, string, Record<string, Variant>];
		asked.push([message.member, title, options.current_name?.value, String(options.current_folder?.value)]);
		// A sender such as ":1.5" becomes "1_5" in the handle. The chooser recognises its answer
		// by the token at the end.
		const sender = message.sender.slice(1).replace(".", "_");
		const handle = `/org/freedesktop/portal/desktop/request/${sender}/${String(options.handle_token?.value)}`;
		const answer = Message.newSignal(
			handle,
			"org.freedesktop.portal.Request",
			"Response",
			"ua{sv}",
			choices.shift(),
		);
		answer.destination = message.sender;
		// The choice is sent before the call returns, so a chooser that subscribed only after its
		// call would miss it.
		portal.send(answer);
		portal.send(Message.newMethodReturn(message, "o", [handle]));
		return true;
	});
	await portal.requestName("org.freedesktop.portal.Desktop");

	expect(await choose(request)).toBe("/home/ü/My notes.md");
	// The folder travels as bytes with a closing zero byte, apart from the suggested name.
	expect(asked).toEqual([["SaveFile", "Save", "My notes.md", "/home/ü\0"]]);
	expect(await choose(request)).toBeNull();
	await expect(choose({ ...request, kind: "folder" })).rejects.toThrow("The file dialog failed");
	portal.disconnect();
	bus.close();
	await desktop.end();
});
