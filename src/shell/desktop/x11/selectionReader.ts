/*
 * Asks the owner of a selection which targets it has, then fetches the wanted ones one after
 * another. All transfers share one deadline and one budget of bytes, and one that fails is
 * skipped. Results are pushed into the caller's array as they arrive, so it can be used before the
 * promise settles. Within a transfer, a listener queues the events and wakes the loop that waits
 * for them.
 */
import type { Done, Property, XEvent } from "x11";
import type { ClipboardFormat } from "#types/shell.ts";
import { EventMask, type XConnection } from "./connection.ts";
import { receivedBytes, wantedTargets } from "./selectionTargets.ts";

const INPUT_ONLY = 2;
const NEW_VALUE = 0;

/**
 * Fetches what another program holds in a selection. What is too large or comes too late is left out; `formats` has what is
 * there so far.
 */
export async function readSelection(
	connection: XConnection,
	selection: number,
	limits: { maxBytes: number; timeoutMs: number; isWanted?: (type: string) => boolean },
	formats: ClipboardFormat[] = [],
): Promise<ClipboardFormat[]> {
	const owner = await connection.ask((done: Done<number>) => connection.x.GetSelectionOwner(selection, done));
	if (owner === 0) return [];
	const end = Date.now() + limits.timeoutMs;
	// Each transfer gets the time that is left: of 1000 ms, 700 remain if the list of targets took
	// 300.
	const convert = (target: number, maxBytes: number) =>
		convertSelection(connection, { selection, target, maxBytes, timeoutMs: end - Date.now() });
	const targets = await convert(connection.atom("TARGETS"), 1 << 16);
	const names: string[] = [];
	// The list is made of atoms of four bytes each.
	for (let at = 0; targets && at + 4 <= targets.length; at += 4)
		names.push(
			await connection.ask((done: Done<string>) => connection.x.GetAtomName(targets.readUInt32LE(at), done)),
		);
	let left = limits.maxBytes;
	for (const { target, type } of wantedTargets(names)) {
		if (limits.isWanted?.(type) === false) continue;
		const received = await convert(await connection.intern(target), left);
		if (!received) continue;
		// Only what was received counts: after 600,000 of 1,000,000 bytes the next format may have
		// 400,000.
		left -= received.length;
		formats.push({ type, bytes: receivedBytes(target, received) });
	}
	return formats;
}

/** Each transfer has a window of its own, so that an answer that comes too late reaches nobody. */
async function convertSelection(
	connection: XConnection,
	wanted: { selection: number; target: number; maxBytes: number; timeoutMs: number },
): Promise<Buffer | null> {
	if (wanted.timeoutMs <= 0) return null;
	const { x } = connection;
	const property = connection.atom("CORVALEN_TRANSFER");
	const window = x.AllocID();
	x.CreateWindow(window, connection.root, -10, -10, 1, 1, 0, 0, INPUT_ONLY, 0, {});
	connection.select(window, EventMask.propertyChange);

	const events: XEvent[] = [];
	let isOver = false;
	let wake = () => {};
	const stopListening = connection.onEvent((event) => {
		// Deleting the property in `take` is reported too, with another state, and must not count
		// as a piece.
		const isPiece = event.name === "PropertyNotify" && event.wid === window && event.state === NEW_VALUE;
		const isAnswer = event.name === "SelectionNotify" && event.requestor === window;
		if (!isPiece && !isAnswer) return;
		events.push(event);
		wake();
	});
	const limit = setTimeout(() => {
		isOver = true;
		wake();
	}, wanted.timeoutMs);
	// Events of another name are thrown away, such as the owner's writing of the property before
	// its answer. The queue is looked at before `isOver`, so what has arrived in time still
	// counts.
	const next = async (name: XEvent["name"]): Promise<XEvent | null> => {
		for (;;) {
			const event = events.shift();
			if (event?.name === name) return event;
			if (isOver) return null;
			if (!event)
				await new Promise<void>((resolve) => {
					wake = resolve;
				});
		}
	};
	// Lengths are asked in units of four bytes, rounded up: 10 bytes become 3 units. The leading 1
	// deletes the property once it is read to its end.
	const take = (maxBytes: number) =>
		connection.ask((done: Done<Property>) =>
			x.GetProperty(1, window, property, 0, 0, Math.ceil(maxBytes / 4), done),
		);

	try {
		x.ConvertSelection(window, wanted.selection, wanted.target, property, 0);
		const answer = await next("SelectionNotify");
		// A property of 0 is the owner's refusal.
		if (answer?.name !== "SelectionNotify" || answer.property === 0) return null;
		const whole = await take(wanted.maxBytes);
		if (whole.type !== connection.atom("INCR")) return whole.bytesAfter > 0 ? null : whole.data;
		// Taking a piece asks for the next one; an empty one is the end.
		const pieces: Buffer[] = [];
		// With nothing left a further piece still shows in `bytesAfter`, while the empty one at
		// the end passes, so content of just the permitted size is kept.
		for (let left = wanted.maxBytes; ; ) {
			if (!(await next("PropertyNotify"))) return null;
			const piece = await take(left);
			if (piece.bytesAfter > 0) return null;
			if (piece.data.length === 0) return Buffer.concat(pieces);
			pieces.push(piece.data);
			left -= piece.data.length;
		}
	} finally {
		clearTimeout(limit);
		stopListening();
		x.DestroyWindow(window);
	}
}
