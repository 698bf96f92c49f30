import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { Commands } from "#helpers/insertion/paste/commands.ts";
import { askTool, type RunTool } from "#shell/processes/runTool.ts";
import type {
	ClipboardFormat,
	ClipboardOwnership,
	ClipboardSelection,
	Remover,
	Shell,
	ShellPage,
} from "#types/shell.ts";

/** A large or slow clipboard must not hold up what the user has just said. */
const MAX_BYTES = 64 * 1024 * 1024;
const limitsOf = (isAhead: boolean) => ({ maxBytes: MAX_BYTES, timeoutMs: isAhead ? 30_000 : 3000, isAhead });
const TEXT = "text/plain;charset=utf-8";
/** Clipboard managers that keep a history look away from content with this beside it. */
const PASSING_BY: ClipboardFormat = { type: "x-kde-passwordManagerHint", bytes: Buffer.from("secret") };
const offered = (text: string, isPassingBy: boolean): ClipboardFormat[] => [
	{ type: TEXT, bytes: Buffer.from(text) },
	...(isPassingBy ? [PASSING_BY] : []),
];
const WRITE_LIMIT_MS = 50;
const PASTE_LIMIT_MS = 200;

/** Our text on the clipboard. */
export interface CopiedText {
	/** False once the user, or another program, has put something else there. */
	isStillThere(): Promise<boolean>;
	/** Resolves when the program of that window, or without one any program, has fetched it; false after the time limit. */
	fetched(timeoutMs: number, byWindowId?: number): Promise<boolean>;
	/** That window's program gets it, whatever others get by then. Missing where the system can't part them. */
	keepFor?(windowId: number): Remover;
}
export interface DesktopClipboard {
	/** `isAhead`: while nobody waits for it yet. */
	read(selection: ClipboardSelection, isAhead?: boolean): Promise<ClipboardFormat[]>;
	readText(): Promise<string>;
	/** Rejects when the text is nowhere to be pasted from. `isPassingBy`: only for the moment of a paste. */
	writeText(
		text: string,
		selection: ClipboardSelection,
		page?: ShellPage,
		isPassingBy?: boolean,
	): Promise<CopiedText>;
	write(formats: ClipboardFormat[], selection: ClipboardSelection): Promise<void>;
}
type ClipboardShell = Pick<Shell, "clipboard">;

/** The desktop's own clipboard, which is all there is to it outside Wayland. */
export class SystemClipboard implements DesktopClipboard {
	constructor(private readonly shell: ClipboardShell) {}

	read(selection: ClipboardSelection, isAhead = false): Promise<ClipboardFormat[]> {
		return this.shell.clipboard.read({ selection, ...limitsOf(isAhead) });
	}
	readText(): Promise<string> {
		return this.shell.clipboard.readText();
	}
	async writeText(
		text: string,
		selection: ClipboardSelection,
		_page?: ShellPage,
		isPassingBy = false,
	): Promise<CopiedText> {
		const ownership = await this.shell.clipboard.write(offered(text, isPassingBy), { selection });
		return {
			isStillThere: () => ownership.isStillHeld(),
			fetched: (timeoutMs, byWindowId) => ownership.fetched(timeoutMs, byWindowId),
			keepFor: ownership.keepFor?.bind(ownership),
		};
	}
	async write(formats: ClipboardFormat[], selection: ClipboardSelection): Promise<void> {
		await this.shell.clipboard.write(formats, { selection });
	}
}

/**
 * Under Wayland our own connection only reaches the clipboard of X11 applications. The compositor carries most
 * things over, but not always and not everywhere, so the tools of Wayland come first.
 */
export class WaylandClipboard implements DesktopClipboard {
	constructor(
		private readonly shell: ClipboardShell,
		private readonly run: RunTool,
		private readonly commands: Commands,
		/** There, what applications see is the clipboard of X11. */
		private readonly isKde: boolean,
	) {}

	async read(selection: ClipboardSelection, isAhead = false): Promise<ClipboardFormat[]> {
		const { clipboard } = this.shell;
		const limits = limitsOf(isAhead);
		const formats = clipboard.isAvailable() ? await clipboard.read({ selection, ...limits }) : [];
		if (formats.length > 0 || isAhead) return formats;
		const text = await this._paste(selection);
		return text ? [{ type: TEXT, bytes: Buffer.from(text) }] : [];
	}

	async readText(): Promise<string> {
		const text = await this._paste("clipboard");
		return text ?? (this.shell.clipboard.isAvailable() ? this.shell.clipboard.readText() : "");
	}

	async writeText(
		text: string,
		selection: ClipboardSelection,
		page?: ShellPage,
		isPassingBy = false,
	): Promise<CopiedText> {
		const isCopied = await this._copy(text, selection);
		const inPage = isCopied || selection === "primary" ? false : writeClipboardInRenderer(page, text);
		const ownership = await this._writeInX11(offered(text, isPassingBy), selection);
		if (!isCopied && !ownership && !(await inPage)) throw new Error(i18nMain.t("pasting.notCopied"));
		return {
			isStillThere: async () => (await ownership?.isStillHeld()) ?? (await this._paste(selection)) === text,
			fetched: async (timeoutMs) => (await ownership?.fetched(timeoutMs)) ?? false,
		};
	}

	async write(formats: ClipboardFormat[], selection: ClipboardSelection): Promise<void> {
		const [first, ...others] = formats;
		const isPlainText = first?.type === TEXT && others.length === 0;
		if (isPlainText) await this.writeText(Buffer.from(first.bytes).toString(), selection);
		else if (this.shell.clipboard.isAvailable()) await this.shell.clipboard.write(formats, { selection });
	}

	private async _copy(text: string, selection: ClipboardSelection): Promise<boolean> {
		if (this._isLeftToX11("wl-copy")) return false;
		// Without a type the tool starts another program to guess one, which takes longer than we can wait.
		const args = [...toolSelection(selection), "--type", TEXT];
		const run = this.run("wl-copy", args, {
			timeoutMs: WRITE_LIMIT_MS,
			input: text,
			isOutputIgnored: true, // it goes on serving the text
		});
		return run.then(
			({ code }) => code === 0,
			() => false,
		);
	}

	private async _paste(selection: ClipboardSelection): Promise<string | null> {
		if (this._isLeftToX11("wl-paste")) return null;
		const args = [...toolSelection(selection), "--no-newline", "--type", "text"];
		return askTool(this.run, "wl-paste", args, { timeoutMs: PASTE_LIMIT_MS, keepsSpace: true });
	}

	private _isLeftToX11(tool: string): boolean {
		return (this.isKde && this.shell.clipboard.isAvailable()) || !this.commands.commandExists(tool);
	}

	private async _writeInX11(
		formats: ClipboardFormat[],
		selection: ClipboardSelection,
	): Promise<ClipboardOwnership | null> {
		const { clipboard } = this.shell;
		return clipboard.isAvailable() ? clipboard.write(formats, { selection }).catch(() => null) : null;
	}
}

const toolSelection = (selection: ClipboardSelection) => (selection === "primary" ? ["--primary"] : []);

/** The last resort: a window of ours is a Wayland program and may write the clipboard. */
async function writeClipboardInRenderer(page: ShellPage | undefined, text: string): Promise<boolean> {
	if (!page || page.isDestroyed) return false;
	try {
		await page.run(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
		return true;
	} catch {
		return false;
	}
}
