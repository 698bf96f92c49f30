import { setTimeout as sleep } from "node:timers/promises";
import type { Done, XEvent } from "x11";
import type { ClipboardFormat, ClipboardOwnership, Remover } from "#types/shell.ts";
import { type AtomName, EventMask, type XConnection } from "./connection.ts";
import { offeredTargets } from "./selectionTargets.ts";

export type SelectionRequest = Extract<XEvent, { name: "SelectionRequest" }>;
/** More than this goes over in pieces, one each time the other program has taken the last. */
const PIECE_BYTES = 200_000;
const DELETED = 1;
/** A page that has fetched a text looks again whether it is still there, on a busy computer a moment later, and drops it if not. */
const PAGE_MS = 600;

/** Says where the content has been put; 0 refuses. */
export function answerRequest(connection: XConnection, request: SelectionRequest, property: number): void {
	const { requestor, selection, target, time } = request;
	const notice = { name: "SelectionNotify", requestor, selection, target, time, property };
	connection.x.SendEvent(requestor, 0, 0, notice);
}

/** Content that other programs fetch from us for as long as nobody else owns the selection. */
export class OwnedSelection implements ClipboardOwnership {
	/** As far as the server has told us. */
	isHeld = true;
	/** Programs that have fetched it, as the server numbers them. */
	private readonly fetchers = new Set<number>();
	/** Programs that ask for it now, and by which name: a clipboard manager among them isn't known at once. */
	private readonly askers = new Map<number, number>();
	/** Their first fetch was only a look: they asked again what there is, and will fetch it once more for the page. */
	private readonly browsers = new Set<number>();
	private readonly waiting = new Set<() => void>();
	private readonly transfers = new Map<string, { type: number; rest: Buffer }>();
	private stopListening: Remover | null = null;
	private targets = new Map<number, { type: number; bytes: Buffer }>();
	/** Programs that get this, though others get what followed it. */
	private readonly keptFor = new Set<number>();

	constructor(
		private readonly connection: XConnection,
		readonly formats: ClipboardFormat[],
		/** When it became ours, on the server's clock. */
		readonly time: number,
		/** What the selection held before. */
		before?: OwnedSelection,
	) {
		this.earlier = before && (before.keptFor.size > 0 ? before : before.earlier);
	}
	private readonly earlier: OwnedSelection | undefined;

	async prepare(): Promise<void> {
		const { connection } = this;
		const utf8 = connection.atom("UTF8_STRING");
		const offered = [...offeredTargets(this.formats)];
		const targets = offered.map(async ([name, { buffer, byteOffset, byteLength }]) => {
			const target = await connection.intern(name);
			const bytes = Buffer.from(buffer, byteOffset, byteLength); // no copy: pictures are large
			return [target, { type: name === "TEXT" ? utf8 : target, bytes }] as const;
		});
		this.targets = new Map(await Promise.all(targets));
	}

	async isStillHeld(): Promise<boolean> {
		const { connection } = this;
		// The notice of a loss may be on its way: it comes before the answer to any question.
		if (connection.isOpen) await this._ownerOf("CLIPBOARD");
		return this.isHeld;
	}

	async fetched(timeoutMs: number, byWindowId?: number): Promise<boolean> {
		const program = byWindowId === undefined ? null : this._programOf(byWindowId);
		const wasFetched = () => (program === null ? this.fetchers.size > 0 : this.fetchers.has(program));
		if (wasFetched()) return true;
		await new Promise<void>((resolve) => {
			const finish = () => {
				clearTimeout(limit);
				this.waiting.delete(check);
				resolve();
			};
			const check = () => wasFetched() && finish();
			const limit = setTimeout(finish, timeoutMs);
			this.waiting.add(check);
		});
		return wasFetched();
	}

	keepFor(windowId: number): Remover {
		const program = this._programOf(windowId);
		this.keptFor.add(program);
		return () => void this.keptFor.delete(program);
	}
	private _findFor(program: number): OwnedSelection | undefined {
		return this.earlier?._findFor(program) ?? (this.keptFor.has(program) ? this : undefined);
	}

	async answer(request: SelectionRequest): Promise<void> {
		const { connection } = this;
		const { requestor, target } = request;
		const program = this._programOf(requestor);
		const awaited = this._findFor(program);
		if (awaited && awaited !== this) return awaited.answer(request);
		const property = request.property || target; // old programs name none
		const isMultiple = target === connection.atom("MULTIPLE");
		const isDone = isMultiple
			? await this._convertAll(requestor, property)
			: this._convert(requestor, target, property);
		answerRequest(connection, request, isDone ? property : 0);
		const isContent = this.targets.has(target) || isMultiple;
		if (isContent) this.askers.set(program, target);
		else if (
			target === connection.atom("TARGETS") &&
			// By other names text fields have it, whose programs ask again for their menus.
			this.askers.get(program) === connection.atom("UTF8_STRING") &&
			!this.browsers.has(program)
		) {
			this.browsers.add(program);
			this.askers.delete(program);
			this.fetchers.delete(program);
		}
		if (isContent && this.transfers.size === 0) await this._noteFetch(requestor);
	}

	/** Carries on with content that goes over in pieces, also after another program has taken the selection. */
	private _onEvent(event: XEvent): void {
		if (event.name === "DestroyNotify")
			for (const key of this.transfers.keys()) if (key.startsWith(`${event.wid}/`)) this._endTransfer(key);
		if (event.name !== "PropertyNotify" || event.state !== DELETED) return;
		const key = `${event.wid}/${event.atom}`;
		const transfer = this.transfers.get(key);
		if (!transfer) return;
		const piece = transfer.rest.subarray(0, PIECE_BYTES);
		transfer.rest = transfer.rest.subarray(PIECE_BYTES);
		this.connection.x.ChangeProperty(0, event.wid, event.atom, transfer.type, 8, piece);
		if (piece.length > 0) return; // an empty piece is the end
		this._endTransfer(key);
		this.connection.inBackground("Noting a fetched clipboard", this._noteFetch(event.wid));
	}

	private _endTransfer(key: string): void {
		this.transfers.delete(key);
		if (this.transfers.size > 0) return;
		this.stopListening?.();
		this.stopListening = null;
	}

	private async _convertAll(requestor: number, property: number): Promise<boolean> {
		const { connection } = this;
		const { x } = connection;
		const { data } = await connection.ask<{ data: Buffer }>((done) =>
			x.GetProperty(0, requestor, property, 0, 0, 1 << 16, done),
		);
		const pairs: number[] = [];
		for (let at = 0; at + 8 <= data.length; at += 8) {
			const [target, into] = [data.readUInt32LE(at), data.readUInt32LE(at + 4)];
			pairs.push(target, this._convert(requestor, target, into) ? into : 0);
		}
		x.ChangeProperty(0, requestor, property, connection.atom("ATOM_PAIR"), 32, pairs);
		return pairs.length > 0;
	}

	private _convert(requestor: number, target: number, property: number): boolean {
		const { connection } = this;
		const { x } = connection;
		const set = (type: AtomName, values: number[]) => {
			x.ChangeProperty(0, requestor, property, connection.atom(type), 32, values);
			return true;
		};
		if (target === connection.atom("TARGETS")) {
			const own = (["TARGETS", "MULTIPLE", "TIMESTAMP", "SAVE_TARGETS"] as const).map((name) =>
				connection.atom(name),
			);
			return set("ATOM", [...own, ...this.targets.keys()]);
		}
		if (target === connection.atom("TIMESTAMP")) return set("INTEGER", [this.time]);
		if (target === connection.atom("SAVE_TARGETS")) return set("ATOM", []);
		const content = this.targets.get(target);
		if (!content) return false;
		const { type, bytes } = content;
		if (bytes.length <= PIECE_BYTES) x.ChangeProperty(0, requestor, property, type, 8, bytes);
		else {
			connection.select(requestor, EventMask.propertyChange | EventMask.structure);
			this.stopListening ??= connection.onEvent((event) => this._onEvent(event));
			this.transfers.set(`${requestor}/${property}`, { type, rest: bytes });
			set("INCR", [bytes.length]);
		}
		return true;
	}

	/** Clipboard managers copy everything at once: that says nothing about the program we pasted into. */
	private async _noteFetch(requestor: number): Promise<void> {
		const manager = await this._ownerOf("CLIPBOARD_MANAGER");
		const program = this._programOf(requestor);
		if (!this.askers.has(program) || (manager !== 0 && this._programOf(manager) === program)) return;
		if (this.browsers.has(program)) await sleep(PAGE_MS, null, { ref: false });
		this.fetchers.add(program);
		for (const check of this.waiting) check();
	}

	private _ownerOf(selection: AtomName): Promise<number> {
		const { connection } = this;
		return connection.ask((done: Done<number>) =>
			connection.x.GetSelectionOwner(connection.atom(selection), done),
		);
	}

	/** All windows of one connection to the server share the upper bits of their numbers. */
	private _programOf(window: number): number {
		return (window & ~this.connection.display.resource_mask) >>> 0;
	}
}
