/*
 * Reads and writes the X selections through one tiny window of our own, which owns what we write.
 * Written content is kept by selection atom; reads of a selection we hold are answered from there,
 * others by asking its owner. A read can also be started ahead, and a later clipboard read then
 * joins it. Server events keep this state true: they hand content to programs that ask, drop what
 * we have lost, and discard a read made ahead once the clipboard changes. The fixes extension must
 * be passed in before those change notices arrive.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Done, Extensions, XEvent } from "x11";
import type {
	ClipboardFormat,
	ClipboardOwnership,
	ClipboardSelection,
	ShellClipboard,
} from "#types/shell.ts";
import { EventMask, type XConnection } from "./connection.ts";
import { answerRequest, OwnedSelection } from "./ownedSelection.ts";
import { readSelection } from "./selectionReader.ts";
import { TEXT_TYPE } from "./selectionTargets.ts";

const MAX_BYTES = 64 * 1024 * 1024;
const READ_LIMIT_MS = 2000;
const HAND_OVER_LIMIT_MS = 1500;
/** Longer than most people speak; what somebody has copied doesn't stay in memory for ever. */
const AHEAD_MS = 300_000;
/** Another owner, or the same one with something else. */
const ANY_CHANGE = 1 | 2 | 4;
const ATOMS = { clipboard: "CLIPBOARD", primary: "PRIMARY" } as const;

/** The selections of the X server. What we write is kept here and handed to each program that asks. */
export class X11Clipboard implements ShellClipboard {
	private readonly owner: number;
	/**
	 * Keyed by the selection's atom. An entry means that we take ourselves for the owner, so reads
	 * trust it without asking the server.
	 */
	private readonly owned = new Map<number, OwnedSelection>();
	/** Of the clipboard, as far as it has come. */
	private ahead: { formats: ClipboardFormat[]; isRead: Promise<unknown>; drop: NodeJS.Timeout } | null = null;
	private onHandedOver = () => {};

	/**
	 * The window lies outside the visible screen. Its property changes must be selected, since
	 * reading the server's clock waits for such a notice on this window.
	 */
	constructor(private readonly connection: XConnection) {
		this.owner = connection.x.AllocID();
		connection.x.CreateWindow(this.owner, connection.root, -10, -10, 1, 1, 0, 0, 0, 0, {});
		connection.select(this.owner, EventMask.propertyChange);
		connection.onEvent((event) => this._onEvent(event));
	}

	start(fixes: Extensions["fixes"]): void {
		fixes.SelectSelectionInput(this.owner, this.connection.atom("CLIPBOARD"), ANY_CHANGE);
	}

	isAvailable(): boolean {
		return this.connection.isOpen;
	}

	/**
	 * Tries our own content first, then a clipboard read begun ahead, and only then asks the
	 * owning program. With isAhead the new read is also kept for a later call.
	 */
	async read({
		selection = "clipboard",
		maxBytes = MAX_BYTES,
		timeoutMs = READ_LIMIT_MS,
		isAhead = false,
	}: {
		selection?: ClipboardSelection;
		maxBytes?: number;
		timeoutMs?: number;
		isAhead?: boolean;
	} = {}): Promise<ClipboardFormat[]> {
		const atom = this.connection.atom(ATOMS[selection]);
		const owned = this.owned.get(atom);
		if (owned) return owned.formats;
		const { ahead } = this;
		if (ahead && selection === "clipboard") {
			// An ordinary read uses up what was read ahead, so the next one asks afresh; the local
			// reference keeps it alive for this call.
			if (!isAhead) this._forgetAhead();
			const wait = new AbortController();
			const limit = sleep(timeoutMs, null, { ref: false, signal: wait.signal });
			await Promise.race([ahead.isRead, limit]).finally(() => wait.abort()); // it would keep what was read
			// A copy, because after a timeout the read may still be adding to the original array.
			return [...ahead.formats];
		}
		// The reader fills this array as formats arrive, which lets a later call take a partial
		// result.
		const formats: ClipboardFormat[] = [];
		const isRead = readSelection(this.connection, atom, { maxBytes, timeoutMs }, formats);
		if (isAhead)
			this.ahead = { formats, isRead, drop: setTimeout(() => this._forgetAhead(), AHEAD_MS).unref() };
		return isRead;
	}
	private _forgetAhead(): void {
		clearTimeout(this.ahead?.drop);
		this.ahead = null;
	}

	/**
	 * Content is prepared before ownership is claimed, since requests may come in as soon as it
	 * is. The claim itself has no answer, so the owner is asked for afterwards.
	 */
	async write(
		formats: ClipboardFormat[],
		{ selection = "clipboard" }: { selection?: ClipboardSelection } = {},
	): Promise<ClipboardOwnership> {
		const { connection } = this;
		const atom = connection.atom(ATOMS[selection]);
		const time = await connection.readClock(this.owner);
		const content = new OwnedSelection(connection, formats, time, this.owned.get(atom));
		await content.prepare();
		// Must come before the new entry is set: it deletes whatever stands under this atom.
		this._lose(atom);
		this.owned.set(atom, content);
		connection.x.SetSelectionOwner(this.owner, atom, content.time);
		const owner = await connection.ask((done: Done<number>) => connection.x.GetSelectionOwner(atom, done));
		if (owner === this.owner) return content;
		// A later write may have replaced the entry during the wait; that one must stay.
		if (this.owned.get(atom) === content) this._lose(atom);
		throw new Error("Another program took the clipboard at the same moment");
	}

	async readText(selection: ClipboardSelection = "clipboard"): Promise<string> {
		const atom = this.connection.atom(ATOMS[selection]);
		const isWanted = (type: string) => type === TEXT_TYPE;
		const limits = { maxBytes: MAX_BYTES, timeoutMs: READ_LIMIT_MS, isWanted };
		const formats = this.owned.get(atom)?.formats ?? (await readSelection(this.connection, atom, limits));
		const text = formats.find(({ type }) => isWanted(type));
		return text ? Buffer.from(text.bytes).toString() : "";
	}

	writeText(text: string, selection?: ClipboardSelection): Promise<ClipboardOwnership> {
		return this.write([{ type: TEXT_TYPE, bytes: Buffer.from(text) }], { selection });
	}

	/** What we hold would be gone with us: a clipboard manager, where one runs, takes it over. */
	async handOver(): Promise<void> {
		const { connection } = this;
		const { x } = connection;
		const held = this.owned.get(connection.atom("CLIPBOARD"));
		if (!held || !connection.isOpen) return;
		const manager = connection.atom("CLIPBOARD_MANAGER");
		if ((await connection.ask((done: Done<number>) => x.GetSelectionOwner(manager, done))) === 0) return;
		await new Promise<void>((resolve) => {
			const limit = setTimeout(resolve, HAND_OVER_LIMIT_MS);
			// Set before the request goes out, so that the answer finds it. If none comes, the
			// time limit resolves the promise instead.
			this.onHandedOver = () => {
				clearTimeout(limit);
				resolve();
			};
			const [target, property] = [connection.atom("SAVE_TARGETS"), connection.atom("CORVALEN_TRANSFER")];
			x.ConvertSelection(this.owner, manager, target, property, held.time);
		});
	}

	/**
	 * Clears the flag on the object that the writer was given, which is how it learns of the loss.
	 */
	private _lose(selection: number): void {
		const content = this.owned.get(selection);
		if (content) content.isHeld = false;
		this.owned.delete(selection);
	}

	private _onEvent(event: XEvent): void {
		if (event.name === "SelectionClear") {
			// Our own newer content may already stand in the place of what was lost.
			const isLost = (this.owned.get(event.selection)?.time ?? 0) <= event.time;
			if (event.owner === this.owner && isLost) this._lose(event.selection);
		} else if (event.name === "SelectionRequest" && event.owner === this.owner) {
			// A request for something we no longer hold is still answered, with 0 for the
			// property, so the asker needn't wait in vain.
			const content = this.owned.get(event.selection);
			if (content) this.connection.inBackground("Handing out the clipboard", content.answer(event));
			else answerRequest(this.connection, event, 0);
		} else if (event.name === "SelectionNotify") {
			if (event.requestor === this.owner) this.onHandedOver();
			else if (event.window === this.owner) this._forgetAhead(); // something else was copied
		}
	}
}
