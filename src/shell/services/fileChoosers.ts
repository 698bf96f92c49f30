import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import { basename, dirname, extname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { Variant } from "@jellybrick/dbus-next";
import type { AskInWindow } from "./askInWindow.ts";
import type { CommandRunner } from "./commandRunner.ts";
import { pathPage } from "./dialogPages.ts";
import type { SessionBus } from "./sessionBus.ts";

export interface FileRequest {
	kind: "save" | "file" | "folder";
	title: string;
	/** Where the dialog begins: a folder, for "save" with the suggested name. */
	path: string;
	filters: { name: string; extensions: string[] }[];
}
/** What our own dialogs say, in the user's language. */
export type DialogWords = typeof ENGLISH;
export const ENGLISH = {
	cancel: "Cancel",
	save: "Save",
	open: "Open",
	folder: "Choose a folder",
	wholePath: "Type the whole path, beginning with / or ~.",
	noFile: "There is no such file.",
	noFolder: "There is no such folder.",
	taken: "This file exists already. Choose another name.",
};

/** A path, null when the user cancelled; rejects when this kind of dialog isn't to be had here. */
export type FileChooser = (request: FileRequest) => Promise<string | null>;

const PORTAL = "org.freedesktop.portal.Desktop";
const PORTAL_MEMBERS = { save: "SaveFile", file: "OpenFile", folder: "OpenFile" };
const CANCELLED = 1;

/** The desktop's own dialog, whichever desktop it is. */
export const portalChooser =
	(bus: SessionBus): FileChooser =>
	async ({ kind, title, path, filters }) => {
		const token = `corvalen_${randomUUID().replaceAll("-", "")}`;
		const folder = kind === "save" ? dirname(path) : path;
		const options: Record<string, Variant> = {
			handle_token: new Variant("s", token),
			modal: new Variant("b", true),
			current_folder: new Variant("ay", Buffer.from(`${folder}\0`)),
		};
		if (kind === "save") options.current_name = new Variant("s", basename(path));
		if (kind === "folder") options.directory = new Variant("b", true);
		if (filters.length > 0) {
			const globs = filters.map(({ name, extensions }) => [name, extensions.map((one) => [0, `*.${one}`])]);
			options.filters = new Variant("a(sa(us))", globs);
		}
		const removers: (() => void)[] = [];
		try {
			const response = new Promise<unknown[]>((answered, failed) => {
				const request = { interface: "org.freedesktop.portal.Request", member: "Response" };
				// Subscribed before the call: the answer may be faster than we are.
				removers.push(
					bus.onSignal(request, (body, from) => from.endsWith(`/${token}`) && answered(body)),
					bus.whenConnected(
						() => {},
						() => failed(new Error("The session bus has gone")),
					),
				);
			});
			response.catch(() => {}); // awaited below, unless the call itself fails
			await bus.call({
				destination: PORTAL,
				path: "/org/freedesktop/portal/desktop",
				interface: "org.freedesktop.portal.FileChooser",
				member: PORTAL_MEMBERS[kind],
				signature: "ssa{sv}",
				body: ["", title, options],
			});
			const [code, results] = (await response) as [number, { uris?: Variant<string[]> }];
			if (code === CANCELLED) return null;
			const [uri] = results.uris?.value ?? [];
			if (code !== 0 || !uri) throw new Error(`The file dialog failed (${code})`);
			return fileURLToPath(uri);
		} finally {
			for (const remove of removers) remove();
		}
	};

const patterns = (extensions: string[]) => extensions.map((extension) => `*.${extension}`).join(" ");
/** Arguments of the dialog programs. Texts are never an argument of their own, so that none is read as an option. */
export const DIALOG_PROGRAMS: Record<string, (request: FileRequest) => string[]> = {
	zenity: ({ kind, title, path, filters }) => [
		"--file-selection",
		`--title=${title}`,
		`--filename=${kind === "save" ? path : `${path}/`}`,
		...(kind === "save" ? ["--save", "--confirm-overwrite"] : []),
		...(kind === "folder" ? ["--directory"] : []),
		...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions)}`),
	],
	kdialog: ({ kind, title, path, filters }) => [
		`--title=${title}`,
		{ save: "--getsavefilename", file: "--getopenfilename", folder: "--getexistingdirectory" }[kind],
		path,
		...(kind === "folder" || filters.length === 0
			? []
			: [filters.map(({ name, extensions }) => `${name} (${patterns(extensions)})`).join("\n")]),
	],
};

export const programChooser =
	(program: string, commands: CommandRunner): FileChooser =>
	async (request) => {
		const { code, stdout, stderr } = await commands.run(program, DIALOG_PROGRAMS[program]?.(request) ?? []);
		if (code === 0) return stdout.replace(/\n$/, "") || null;
		if (code === CANCELLED) return null;
		throw new Error(stderr.trim() || `${program} failed`);
	};

/** A window of ours, in which the path is typed and looked at before it counts. */
export const typedChooser =
	(ask: AskInWindow, home: string, findWords: () => Promise<DialogWords>): FileChooser =>
	async (request) => {
		const words = await findWords();
		const buttons: [string, string] = [words.cancel, request.kind === "save" ? words.save : words.open];
		let typed: string | null = request.path;
		let error: string | null = null;
		for (;;) {
			typed = await ask(pathPage(request.title, typed, buttons, error));
			if (typed === null) return null;
			const path = await wholePath(request, typed, home);
			const complaint = await complaintAbout(request.kind, path);
			if (!complaint) return resolve(path);
			error = words[complaint];
		}
	};

const isFolder = async (path: string) => (await stat(path).catch(() => null))?.isDirectory() ?? false;

/** What is saved into a folder keeps the suggested name, and a name without one of the offered endings gets its ending. */
async function wholePath({ kind, path, filters }: FileRequest, typed: string, home: string): Promise<string> {
	const whole = typed.trim().replace(/^~(?=\/|$)/, home);
	if (kind !== "save") return whole;
	if (await isFolder(whole)) return join(whole, basename(path));
	const endings = filters.flatMap(({ extensions }) => extensions.map((one) => `.${one}`));
	const isComplete = endings.length === 0 || endings.includes(extname(whole).toLowerCase());
	return isComplete ? whole : whole + extname(path);
}

async function complaintAbout(kind: FileRequest["kind"], path: string): Promise<keyof DialogWords | null> {
	if (!path.startsWith("/")) return "wholePath";
	const found = await stat(path).catch(() => null);
	if (kind === "file") return found?.isFile() ? null : "noFile";
	if (!(await isFolder(kind === "save" ? dirname(path) : path))) return "noFolder";
	return kind === "save" && found ? "taken" : null;
}

export const startPath = (home: string, name = ""): string =>
	name.startsWith("/") ? name : join(home, name);
