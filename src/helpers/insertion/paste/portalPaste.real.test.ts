/*
 * Runs the real `linux-fast-paste` through `PortalPaste` against a portal played by the test on
 * its own session bus. The handler notes restore tokens and key events in `heard`, which the
 * expectations compare. The steps build on each other: a paste without a portal, two that are
 * allowed, then one that is denied, each sending the token that the one before it saved.
 */
import { join } from "node:path";
import { Message, sessionBus, Variant } from "@jellybrick/dbus-next";
import { expect, test } from "vitest";
import { createRunTool } from "#shell/processes/runTool.ts";
import { compileHelper } from "#testing/compileHelper.ts";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop } from "#testing/testDesktop.ts";
import { PortalPaste } from "./portalPaste.ts";

type Options = Record<string, Variant>;
const [ACCEPTED, DENIED] = [0, 1];

test("the desktop presses the keys once the user allows it, and isn't asked again after a no", async () => {
	const { env, end } = await startDesktop({ hasCompositor: false });
	const program = join(env.HOME, "linux-fast-paste");
	compileHelper("linux-fast-paste", program);
	const paste = new PortalPaste({ env, run: createRunTool(env), log: silentLog });
	const press = () => paste.paste(program, ["--shift-insert"]);
	// The portal's name isn't taken on the bus yet, so this attempt has to fail, and it must not
	// leave a token behind.
	await expect(press()).rejects.toThrow("the portal doesn't answer");

	/** Speaks like the portal: questions are answered by a signal, keys at once. */
	const portal = sessionBus({ busAddress: env.DBUS_SESSION_BUS_ADDRESS });
	const heard: unknown[] = [];
	let decision = ACCEPTED;
	let tokens = 0;
	const results: Record<string, () => Options> = {
		CreateSession: () => ({ session_handle: new Variant("s", "/session") }),
		SelectDevices: () => ({}),
		// The number grows with each accepted start, which shows whether a paste used the newest
		// token.
		Start: () => ({ devices: new Variant("u", 1), restore_token: new Variant("s", `token${++tokens}`) }),
	};
	portal.addMethodHandler((message) => {
		const { member, body, sender } = message;
		const result = results[member];
		if (member === "NotifyKeyboardKeycode") {
			// The first two arguments are dropped; what stays is the key code and its state, such
			// as "42:1" for pressed and "42:0" for released.
			heard.push(body.slice(2).join(":"));
			portal.send(Message.newMethodReturn(message, "", []));
			return true;
		}
		if (!result) return false;
		if (member === "SelectDevices") heard.push((body[1] as Options).restore_token?.value);
		const question = `/org/freedesktop/portal/desktop/request/${member}`;
		const answer: [number, Options] =
			member === "Start" && decision === DENIED ? [DENIED, {}] : [ACCEPTED, result()];
		const signal = Message.newSignal(
			question,
			"org.freedesktop.portal.Request",
			"Response",
			"ua{sv}",
			answer,
		);
		signal.destination = sender;
		portal.send(signal); // may be faster than the reply
		portal.send(Message.newMethodReturn(message, "o", [question]));
		return true;
	});
	await portal.requestName("org.freedesktop.portal.Desktop");

	const chord = ["42:1", "110:1", "110:0", "42:0"];
	await press();
	await press();
	// The first paste has no token to send, hence undefined; the second sends the "token1" it was
	// given. `splice` also empties the list, so that the last expectation sees the third paste
	// alone.
	expect(heard.splice(0)).toEqual([undefined, ...chord, "token1", ...chord]);
	decision = DENIED;
	await expect(press()).rejects.toThrow("portal-denied");
	// "token2" came from the second paste. No keys may follow it after a denial.
	expect([heard, paste.isDenied]).toEqual([["token2"], true]);
	portal.disconnect();
	await end();
});
