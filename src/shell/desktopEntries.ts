import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";

/** The application begins without its main window. */
export const HIDDEN_SWITCH = "--hidden";

export interface DesktopEntryParts {
	platform: string;
	environment: NodeJS.ProcessEnv;
	/** Starts this application again. */
	command: string[];
	icon: string | null;
	/** The exit code, null when the program is missing. */
	run(program: string, args: string[]): Promise<number | null>;
}

/** The application in the eyes of a Linux desktop: its menu entry, the addresses it opens, its start at login. */
export class DesktopEntries {
	name = "corvalen.desktop";

	constructor(private readonly parts: DesktopEntryParts) {}

	/** Under this class the desktop finds the entry that belongs to a window. */
	get className(): string {
		return this.name.replace(/\.desktop$/, "");
	}

	/** Each scheme has an entry of its own: a development build must not take over the links of the installed one. */
	async registerScheme(scheme: string, command: string[] | null): Promise<boolean> {
		if (this.parts.platform !== "linux") return false;
		const { XDG_DATA_HOME, XDG_CONFIG_HOME, HOME = "" } = this.parts.environment;
		const folder = join(XDG_DATA_HOME || join(HOME, ".local", "share"), "applications");
		const choices = join(XDG_CONFIG_HOME || join(HOME, ".config"), "mimeapps.list");
		const entry = `${scheme}.desktop`;
		const type = `x-scheme-handler/${scheme}`;
		const lines = [`MimeType=${type};`, `StartupWMClass=${this.className}`];
		try {
			this._mendLogin(); // every start registers
			const exec = `${execLine(command ?? this.parts.command)} %u`;
			const isNew = this._write(join(folder, entry), exec, lines);
			// The program takes longer than all else at a start.
			if (!isNew && read(choices).split("\n").includes(`${type}=${entry}`)) return true;
		} catch {
			return false;
		}
		return (await this.parts.run("xdg-mime", ["default", entry, type])) === 0;
	}

	opensAtLogin(): boolean {
		return existsSync(this._loginFile());
	}

	setLogin(on: boolean): void {
		if (this.parts.platform !== "linux") throw new Error("Starting at login can't be set on this system yet");
		if (on) this._write(this._loginFile(), execLine([...this.parts.command, HIDDEN_SWITCH]), []);
		else rmSync(this._loginFile(), { force: true });
	}

	/** Node or our folder may lie elsewhere by now: the desktop would start nothing, and the settings say that it does. */
	private _mendLogin(): void {
		const text = read(this._loginFile());
		const programs = /^Exec=.*/m.exec(text)?.[0].match(/(?<=[= ])\/[^\s"]+|(?<=")\/[^"]+/g) ?? [];
		if (programs.every(existsSync)) return;
		const exec = `Exec=${execLine([...this.parts.command, HIDDEN_SWITCH])}`;
		writeFileSync(
			this._loginFile(),
			text.replace(/^Exec=.*/m, () => exec),
		);
	}

	private _loginFile(): string {
		const { XDG_CONFIG_HOME, HOME = "" } = this.parts.environment;
		return join(XDG_CONFIG_HOME || join(HOME, ".config"), "autostart", this.name);
	}

	/** False when the file was like this already. */
	private _write(file: string, exec: string, more: string[]): boolean {
		const { icon } = this.parts;
		const lines = ["[Desktop Entry]", "Type=Application", "Name=Corvalen", `Exec=${exec}`, ...more];
		if (icon) lines.push(`Icon=${icon}`);
		const text = `${lines.join("\n")}\n`;
		if (read(file) === text) return false;
		mkdirSync(dirname(file), { recursive: true });
		writeFileSync(file, text);
		return true;
	}
}

const read = (file: string): string => (existsSync(file) ? readFileSync(file, "utf8") : "");

/**
 * In these files a command is quoted like in a shell, a percent sign is doubled, and a backslash is escaped once more.
 * What needs no quotes gets none: `xdg-open` doesn't understand them on desktops without an opener of their own.
 */
export const execLine = (command: string[]): string =>
	command
		.map((part) => part.replaceAll("%", "%%"))
		.map((part) =>
			/^[\w@%+=:,./-]+$/.test(part) ? part : `"${part.replace(/["`$\\]/g, "\\$&")}"`.replaceAll("\\", "\\\\"),
		)
		.join(" ");
