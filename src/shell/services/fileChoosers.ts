import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { Variant } from "@jellybrick/dbus-next";
import { errorMessage } from "#utils/lib/errorMessage.ts";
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
	(ask: AskInWindow): FileChooser =>
	async ({ kind, title, path }) => {
		let typed: string | null = path;
		let error: string | null = null;
		for (;;) {
			typed = await ask(pathPage(title, typed, kind === "save" ? "Save" : "Open", error));
			if (typed === null) return null;
			error = await complaintAbout(kind, typed);
			if (!error) return resolve(typed);
		}
	};

async function complaintAbout(kind: FileRequest["kind"], typed: string): Promise<string | null> {
	if (!typed.startsWith("/")) return "Type the whole path, from the first slash on.";
	try {
		const found = await stat(kind === "save" ? dirname(typed) : typed);
		if (kind === "file") return found.isFile() ? null : "This is not a file.";
		if (!found.isDirectory()) return "This is not a folder.";
		const isTaken = kind === "save" && (await stat(typed).catch(() => null));
		return isTaken ? "This file exists already. Choose another name." : null;
	} catch (error) {
		return errorMessage(error);
	}
}

export const startPath = (home: string, name = ""): string =>
	name.startsWith("/") ? name : join(home, name);
