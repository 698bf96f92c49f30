import { setTimeout as sleep } from "node:timers/promises";
import type { Size } from "#types/shell.ts";
import type { XConnection } from "./connection.ts";

const ALREADY_GRABBED = 1;
const POLL_MS = 500;

interface Tree {
	parent: number;
	children: number[];
}
const isAsLarge = (size: Size | undefined, { width, height }: Size) =>
	size !== undefined && size.width >= width && size.height >= height;

/**
 * A program that locks the screen covers it with a window of its own and takes the whole keyboard. Under a compositor it isn't
 * told what is raised above it: everybody could read that there.
 */
export class ScreenLock {
	/** Never shown, so that it can't get the keyboard that we ask for. */
	private readonly window: number;

	constructor(private readonly connection: XConnection) {
		this.window = connection.x.AllocID();
		connection.x.CreateWindow(this.window, connection.root, -10, -10, 1, 1, 0, 0, 0, 0, {});
	}

	/** Its window, above all that a window manager knows. Null: the screen isn't locked. Menus take the keyboard, too. */
	async find(): Promise<number | null> {
		const { connection } = this;
		const { x, root } = connection;
		const status = await connection.ask<number>((done) => x.GrabKeyboard(this.window, 0, 0, 1, 1, done));
		if (status !== ALREADY_GRABBED) return null;
		const managed = await connection.readNumbers(root, "_NET_CLIENT_LIST");
		const [screen, tree, ...frames] = await Promise.all([
			this._sizeOf(root),
			this._treeOf(root),
			...managed.map((window) => this._frameOf(window)),
		]);
		const above = tree.children.slice(tree.children.findLastIndex((child) => frames.includes(child)) + 1);
		const sizes = await Promise.all(above.map((child) => this._sizeOf(child)));
		return above.find((_, at) => isAsLarge(sizes[at], screen)) ?? null;
	}
	private async _frameOf(window: number): Promise<number> {
		const { parent } = await this._treeOf(window);
		return parent === this.connection.root || parent === 0 ? window : this._frameOf(parent);
	}
	/** Nothing is known of a window that has just gone. */
	private _treeOf(window: number): Promise<Tree> {
		const { connection } = this;
		return connection
			.ask<Tree>((done) => connection.x.QueryTree(window, done))
			.catch(() => ({ parent: 0, children: [] }));
	}
	private _sizeOf(window: number): Promise<Size> {
		const { connection } = this;
		return connection
			.ask<Size>((done) => connection.x.GetGeometry(window, done))
			.catch(() => ({ width: 0, height: 0 }));
	}

	async gone(): Promise<void> {
		while (this.connection.isOpen && (await this.find()) !== null) await sleep(POLL_MS);
	}
}
