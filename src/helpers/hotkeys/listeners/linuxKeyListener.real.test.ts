/*
 * Tests the compiled Linux listener as a real process, with a file of made-up key events in place
 * of a keyboard. Each case writes its keys with recording(), starts the program with a hotkey and
 * compares everything it printed with the expected number of presses.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { compileHelper } from "#testing/compileHelper.ts";

/**
 * The key codes of Linux. "Ctrl" is the left-hand key, so cases can tell the two sides apart.
 */
const CODES = { Ctrl: 29, RightCtrl: 97, Shift: 42, Super: 125, A: 30, K: 37, F8: 66, "`": 41 };
type KeyName = keyof typeof CODES;

const home = mkdtempSync(join(tmpdir(), "corvalen-keys-"));
const program = join(home, "listener");
beforeAll(() => compileHelper("linux-key-listener", program));
afterAll(() => rmSync(home, { recursive: true }));

/** "+K" presses, "-K" releases, "=K" is the keyboard's own repetition. */
const recording = (keys: string) =>
	Buffer.concat(
		keys.split(" ").map((key) => {
			// "+K" becomes 16 zero bytes of time, then type 1 for a key event, code 37 and value
			// 1.
			const event = Buffer.alloc(24); // time, type, code, value
			event.writeUInt16LE(1, 16);
			event.writeUInt16LE(CODES[key.slice(1) as KeyName], 18);
			// The position in the text is the value: 0 releases, 1 presses, 2 repeats.
			event.writeInt32LE("-+=".indexOf(key.charAt(0)), 20);
			return event;
		}),
	);

test.each([
	["modifiers alone, held long", "Control+Super", `+Ctrl +Super ${"=Super ".repeat(300)}-Super -Ctrl`, 1],
	["twice", "F8", "+F8 -F8 +F8 -F8", 2],
	["with a modifier too many", "Control+K", "+Ctrl +Shift +K -K -Shift -Ctrl", 0],
	["with a modifier that came later", "Control+K", "+K +Ctrl -K -Ctrl", 0],
	["by the right-hand key", "RightControl", "+Ctrl -Ctrl +RightCtrl -RightCtrl", 1],
	["by place, not by name", "Control+`", "+RightCtrl +` -RightCtrl -`", 1],
	["among other keys", "Control+Super", "+Ctrl +Shift +Super -Shift +A -A -Super -Ctrl", 0],
	["and the keyboard is unplugged", "F8", "+F8", 1],
])("a press %s", async (_case, hotkey, keys, presses) => {
	const keyboards = join(home, "input");
	mkdirSync(keyboards);
	writeFileSync(join(keyboards, "event0"), recording(keys));
	// This replaces the whole environment, so the program sees no other variable.
	const env = { CORVALEN_INPUT_FOLDER: keyboards };
	const listener = spawn(program, [hotkey], { env, stdio: ["ignore", "pipe", "pipe"] });
	let heard = "";
	listener.stdout.on("data", (text) => (heard += text));
	listener.stderr.once("data", () => listener.kill()); // the recording has ended
	// "close" comes after the output streams have ended, so `heard` is complete by then.
	await once(listener, "close");
	rmSync(keyboards, { recursive: true });
	// Each press needs its release, even in the unplugged case, where the recording holds none.
	expect(heard).toBe(`READY\n${"KEY_DOWN\nKEY_UP\n".repeat(presses)}`);
});
